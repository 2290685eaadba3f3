const LANGUAGE_MAP = new Map([
  ['js', 'javascript'],
  ['jsx', 'javascript'],
  ['ts', 'typescript'],
  ['tsx', 'typescript'],
  ['py', 'python'],
  ['rb', 'ruby'],
  ['yml', 'yaml'],
  ['sh', 'bash'],
  ['md', 'markdown'],
]);

/** The highlighter's name for the language of a file. Most languages are called like their extension. */
export function getLanguageFromExtension(extension: string): string {
  const lowerCase = extension.toLowerCase();
  return LANGUAGE_MAP.get(lowerCase) ?? lowerCase;
}
