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
  captureHint: 'Drag to select an area. Enter confirms, Esc cancels.',
};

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
  captureHint: '拖动鼠标选择区域，Enter 确认，Esc 取消。',
};

/** The few words of the platform's own windows. */
export function wordsFor(locale: string): Words {
  return locale.toLowerCase().startsWith('zh') ? CHINESE : ENGLISH;
}
