// Keeps a link to "#part" in the document, where a base element would lead it elsewhere.
addEventListener('click', (event) => {
  const target = /** @type {Element} */ (event.target);
  const href = target.closest?.('a[href], area[href]')?.getAttribute('href')?.trim();
  if (!href?.startsWith('#') || event.defaultPrevented) return;
  event.preventDefault();
  location.replace(location.href.split('#')[0] + href);
});
