/** The page's one document that may stand in a frame. It writes a stranger's HTML into itself. */
export const PREVIEW_FRAME_PATH = '/preview-frame.html';

/** That HTML brings its own scripts, so they may run: without an origin, and only inside the page. */
export const PREVIEW_FRAME_POLICY = "sandbox allow-scripts; frame-ancestors 'self'";
