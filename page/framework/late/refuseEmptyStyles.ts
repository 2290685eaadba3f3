/** A proxy's own page leaves a style sheet empty, which the browser counts as loaded. As a failure it is fetched again. */
export function refuseEmptyStyles(): void {
  const refuse = (event: Event) => {
    const link = event.target;
    if (!(link instanceof HTMLLinkElement) || link.sheet?.cssRules.length !== 0) return;
    event.stopImmediatePropagation();
    link.dispatchEvent(new Event('error'));
  };
  document.addEventListener('load', refuse, true);
}
