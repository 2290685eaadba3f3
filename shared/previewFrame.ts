/** The page's one document that may stand in a frame. It shows a stranger's HTML. */
export const PREVIEW_FRAME_PATH = '/preview-frame.html';

/**
 * That HTML brings its own scripts, so they may run, but without an origin. The document stands in a frame of itself too,
 * and for a parent without an origin there is no `frame-ancestors`. Another site gets an empty sandbox from it.
 */
export const PREVIEW_FRAME_POLICY = 'sandbox allow-scripts';
