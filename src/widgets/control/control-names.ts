/** Names of buttons that show only a sign, in the language of the document. */
const names = {
  en: { back: 'Back', close: 'Close', menu: 'Show menu' },
  ja: { back: '戻る', close: '閉じる', menu: 'メニューを表示' },
  ru: { back: 'Назад', close: 'Закрыть', menu: 'Показать меню' },
  zh: { back: '返回', close: '关闭', menu: '显示菜单' },
};

export function controlNames() {
  const language = document.documentElement.lang.slice(0, 2);
  return names[language as keyof typeof names] ?? names.en;
}
