// In a sandbox where forms lead nowhere, the browser also withholds their `submit` event. Here it comes all the same.
(() => {
  /** @typedef {HTMLButtonElement | HTMLInputElement} Control */

  let submits = 0;
  addEventListener('submit', () => submits++, true);

  /** @param {Control | null} submitter */
  HTMLFormElement.prototype.requestSubmit = function (submitter = null) {
    if (!this.isConnected || !(this.noValidate || submitter?.formNoValidate || this.reportValidity())) return;
    const goesOn = this.dispatchEvent(new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter }));
    if (goesOn && (submitter?.formMethod || this.method) === 'dialog') this.closest('dialog')?.close(submitter?.value);
  };

  /** @param {Control} control */
  const isLine = ({ type }) => /^(text|search|url|tel|email|password|number|date.*|time|month|week)$/.test(type);

  /** @param {Event & { key?: string }} event a click or a key */
  const submitAfter = (event) => {
    const target = /** @type {Element} */ (event.composedPath()[0]);
    /** @type {Control | null} */
    const control = target.closest?.('button, input');
    if (!control) return;
    const before = submits;
    // Whoever hears the event may still prevent it, and Safari submits by itself.
    setTimeout(() => {
      const { form, type } = control;
      if (!form || control.disabled || event.defaultPrevented || submits > before) return;
      if (event.type === 'click') return type === 'submit' && form.requestSubmit(control);
      // Else the browser clicks the button, or there are more lines to fill in.
      const controls = /** @type {Control[]} */ ([...form.elements]);
      const rivals = controls.filter((other) => other.type === 'submit' || isLine(other));
      if (event.key === 'Enter' && isLine(control) && rivals.length === 1) form.requestSubmit();
    });
  };
  addEventListener('click', submitAfter, true);
  addEventListener('keypress', submitAfter, true);
})();
