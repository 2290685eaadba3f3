/*
 * Answers with a fixed list of file categories, labelled in the language asked for.
 */
import type { Language } from '../Refusal';

/** Two categories share "csv" on purpose: clients must cope with that. */
const CATEGORIES = [
  { key: 'documents', 'zh-CN': '文档', 'en-US': 'Documents', exts: ['pdf', 'doc', 'docx', 'md', 'txt'] },
  { key: 'spreadsheets', 'zh-CN': '表格', 'en-US': 'Spreadsheets', exts: ['xls', 'xlsx', 'csv'] },
  { key: 'data', 'zh-CN': '数据', 'en-US': 'Data', exts: ['json', 'jsonl', 'xml', 'csv'] },
  { key: 'archives', 'zh-CN': '压缩包', 'en-US': 'Archives', exts: ['zip', 'gz', '7z'] },
];

export function fileTypeCategories(language: Language) {
  // The language is itself the property name of the label, so a new language needs a label in
  // every category.
  return CATEGORIES.map((category) => ({ key: category.key, label: category[language], exts: category.exts }));
}
