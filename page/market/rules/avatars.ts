// The coloured tile of an asset without an icon. Skills are told apart by their name, all others by their id.

const AVATAR_COLORS = ['#34C759', '#6569E8', '#FA8C16', '#1AC4B3', '#B3D600', '#5B9BF5'] as const;

/** The same key always gets the same colour. */
export function getAvatarColor(key = ''): string {
  return AVATAR_COLORS[hashString(key) % AVATAR_COLORS.length] ?? AVATAR_COLORS[0];
}

/** One or two characters for the tile; `blank` for a name without any. */
export function getAvatarText(name: string, blank: string): string {
  const visible = visibleChars(name);
  const wide = visible.filter(isWideChar);
  if (visible.length === 0) return blank;
  if (wide.length > 0) return wide.slice(0, 2).join('');
  if (visible.every((char) => /^[0-9]$/.test(char))) return visible.slice(0, 2).join('');
  if (!visible.some((char) => /^[A-Za-z]$/.test(char))) return (visible[0] ?? '').toUpperCase();
  const words = name.split(/[-_.\s]+/).filter((word) => word !== '');
  return words.slice(0, 2).map(initialOf).join('');
}

export const getSkillAvatarText = (name: string): string => getAvatarText(name, 'S');

const initialOf = (word: string): string => ([...word][0] ?? '').toUpperCase();

/** An unsigned 32-bit hash of the code points. */
function hashString(text: string): number {
  return [...text].reduce((hash, char) => (Math.imul(hash, 31) + (char.codePointAt(0) ?? 0)) >>> 0, 0);
}

/** The characters that one sees, each whole. */
const visibleChars = (text: string): string[] => [...text].filter((char) => !/^\s$/.test(char));

/** Whether it takes the room of two Latin letters: East Asian scripts and full-width forms. */
function isWideChar(char: string): boolean {
  return /^[\u1100-\u115F\u2E80-\uA4CF\uAC00-\uD7A3\uF900-\uFAFF\uFF00-\uFF60]$/.test(char);
}
