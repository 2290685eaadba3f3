/**
 * Holds the same set of short texts in English and in Chinese, and picks one of them by the
 * locale. The English object also defines the type, so a key that is added here and not to the
 * Chinese one is a compile error.
 */
const ENGLISH = {
  ok: 'OK',
  cancel: 'Cancel',
  save: 'Save',
  replace: 'Replace',
  chooseFolder: 'Choose a folder',
  saveAs: 'Save as',
  needsFullPath: 'Enter a full path that begins with "/".',
  fileExists: 'This file already exists. Replace it?',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'Select all',
  capture: 'Screenshot',
  otherComputer: 'The data of this program is in use on another computer:',
  otherComputerDetail:
    'Start only if that is a former name of this computer, or if the program has ended there. Used twice at once, the data would break.',
  start: 'Start',
  open: 'Open',
  captureFailed: 'The screen could not be captured.',
  captureHint: 'Drag to select an area. Enter confirms, Esc cancels.',
};

/**
 * Without `as const` the values have the type string, so a translation is bound to the keys and
 * not to the English wording.
 */
export type Words = typeof ENGLISH;

const CHINESE: Words = {
  ok: '确定',
  cancel: '取消',
  save: '保存',
  replace: '替换',
  chooseFolder: '选择文件夹',
  saveAs: '另存为',
  needsFullPath: '请输入以“/”开头的完整路径。',
  fileExists: '文件已存在，是否替换？',
  cut: '剪切',
  copy: '复制',
  paste: '粘贴',
  selectAll: '全选',
  capture: '截图',
  otherComputer: '另一台计算机正在使用本程序的数据：',
  otherComputerDetail: '仅当这是本机以前的名称，或那里的程序已退出时，才可启动。同时使用会损坏数据。',
  start: '启动',
  open: '打开',
  captureFailed: '无法截取屏幕。',
  captureHint: '拖动鼠标选择区域，Enter 确认，Esc 取消。',
};

/** The few words of the platform's own windows. */
export function wordsFor(locale: string): Words {
  // Compares just the beginning and ignores case: `zh-CN`, `zh_TW` and `ZH` get Chinese, while
  // `de-DE` falls back to English.
  return locale.toLowerCase().startsWith('zh') ? CHINESE : ENGLISH;
}
