/** Where the page shows one HTML attachment instead of the chat. */
export const HTML_PREVIEW_PAGE_PATH = '/file-preview';
