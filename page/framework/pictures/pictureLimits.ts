/** Each pixel takes four bytes, and larger pictures are no longer decoded beside the page: it stands still meanwhile. */
export const MAX_PIXELS = 2 ** 26;
/** Each frame of an animation is decoded anew, many times a second. */
export const MAX_MOVING_PIXELS = 4_000_000;
