// Counted in UTF-16 units, as the browser's fields count.
export const MAX_SPACE_NAME_LENGTH = 32;
export const MAX_SPACE_DESCRIPTION_LENGTH = 200;
