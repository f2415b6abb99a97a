/** Names of the signs in the editor and the scanner, and why these could not do their work, in the language of the document. */
const en = {
  previous: 'Previous match',
  next: 'Next match',
  matchCase: 'Match case',
  regularExpression: 'Regular expression',
  notText: 'The file is not a text in UTF-8',
  light: 'Light',
  picture: 'Choose a picture',
  noCamera: 'The camera cannot be used',
};
const names: Record<string, typeof en> = {
  en,
  ja: {
    previous: '前の一致',
    next: '次の一致',
    matchCase: '大文字と小文字を区別',
    regularExpression: '正規表現',
    notText: 'このファイルは UTF-8 のテキストではありません',
    light: 'ライト',
    picture: '画像を選択',
    noCamera: 'カメラを使用できません',
  },
  ru: {
    previous: 'Предыдущее совпадение',
    next: 'Следующее совпадение',
    matchCase: 'С учётом регистра',
    regularExpression: 'Регулярное выражение',
    notText: 'Файл не является текстом в UTF-8',
    light: 'Подсветка',
    picture: 'Выбрать изображение',
    noCamera: 'Камера недоступна',
  },
  zh: {
    previous: '上一个匹配',
    next: '下一个匹配',
    matchCase: '区分大小写',
    regularExpression: '正则表达式',
    notText: '该文件不是 UTF-8 文本',
    light: '手电筒',
    picture: '选择图片',
    noCamera: '无法使用相机',
  },
};

export const signNames = () => names[document.documentElement.lang.slice(0, 2)] ?? en;
