/** Each pixel takes four bytes. */
export const MAX_PIXELS = 50_000_000;
/** A photo is decoded at the size at which it shows. */
export const MAX_PHOTO_PIXELS = 250_000_000;
/** Each frame of an animation is decoded anew, many times a second. */
export const MAX_MOVING_PIXELS = 4_000_000;
