/** Names of buttons that show only a sign, in the language of the document. */
const en = { back: 'Back', close: 'Close', menu: 'Show menu' };

const names: Record<string, typeof en> = {
  en,
  ja: { back: '戻る', close: '閉じる', menu: 'メニューを表示' },
  ru: { back: 'Назад', close: 'Закрыть', menu: 'Показать меню' },
  zh: { back: '返回', close: '关闭', menu: '显示菜单' },
};

export const controlNames = () => names[document.documentElement.lang.slice(0, 2)] ?? en;
