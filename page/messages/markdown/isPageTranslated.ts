/**
 * A browser that translates puts elements of its own in the place of the texts that were drawn. From then on, what changes
 * a text has to draw a new element around it.
 */
export const isPageTranslated = () => document.getElementsByTagName('font').length > 0;
