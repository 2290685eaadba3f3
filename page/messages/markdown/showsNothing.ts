/** Blanks, and signs that only tell how others are drawn */
const UNSEEN = /^[\s\p{DI}\u2800]*$/u;

export const showsNothing = (text: string) => UNSEEN.test(text);
