// `navigator.clipboard` refuses a document without an origin. The older way to copy works there, after a click.
(() => {
  const { clipboard = /** @type {Clipboard} */ ({}) } = navigator;
  const { writeText } = clipboard;
  Reflect.defineProperty(navigator, 'clipboard', {
    value: clipboard,
    configurable: true,
    enumerable: true,
    writable: true,
  });
  clipboard.writeText = async (text) => {
    /** @param {ClipboardEvent} event */
    const fill = (event) => {
      event.clipboardData?.setData('text/plain', text);
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    try {
      await writeText.call(clipboard, text);
    } catch (refusal) {
      addEventListener('copy', fill, true);
      const isCopied = document.execCommand('copy');
      removeEventListener('copy', fill, true);
      if (!isCopied) throw refusal;
    }
  };
})();
