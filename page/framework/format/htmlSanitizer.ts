import createDOMPurify from 'dompurify';

/** The page's one sanitiser. Pass settings with each call: hooks and `setConfig` would change it for everybody. */
export const htmlSanitizer = createDOMPurify(window);
