/**
 * Does what `field-sizing: content` does where the browser doesn't know it, as Safari before 26.2. A field of several
 * lines is meant to grow with its text if it has a greatest height.
 */
export function growFields(): void {
  if (CSS.supports('field-sizing', 'content')) return;
  const fields = document.getElementsByTagName('textarea');
  const fit = () => {
    for (const field of fields) if (getComputedStyle(field).maxHeight !== 'none') fitHeight(field);
  };
  // React also writes a field's text as its content, so a text that wasn't typed shows here too.
  new MutationObserver(fit).observe(document, { subtree: true, childList: true, characterData: true });
  document.addEventListener('input', fit);
}

function fitHeight(field: HTMLTextAreaElement): void {
  const { style } = field;
  // The margin holds the place meanwhile, or the page around it could scroll.
  style.marginBottom = `${field.offsetHeight}px`;
  style.height = '0';
  const height = field.scrollHeight;
  style.marginBottom = '';
  style.height = `${height}px`;
}
