// A document without an origin is refused a storage. This one ends with its frame.
(() => {
  /**
   * An assignment would call a setter, or fail where there is only a getter.
   * @type {(target: object, name: PropertyKey, value: unknown) => boolean}
   */
  const define = (target, name, value) =>
    Reflect.defineProperty(target, name, { value, configurable: true, enumerable: true, writable: true });

  let isAsked = false;
  for (const name of ['localStorage', 'sessionStorage']) {
    /** @type {Storage} */
    const methods = {
      __proto__: Storage.prototype,
      get length() {
        return Object.keys(items).length;
      },
      key: (place) => Object.keys(items)[place] ?? null,
      getItem: (key) => (Object.hasOwn(items, key) ? items[key] : null),
      setItem: (key, value) => {
        define(items, key, String(value));
      },
      removeItem: (key) => {
        delete items[key];
      },
      clear: () => Object.keys(items).forEach(methods.removeItem),
    };
    const items = Object.create(methods);
    const storage = new Proxy(items, {
      get: (_, key) => {
        isAsked = true;
        // No item hides a method.
        return (key in methods ? methods : items)[key];
      },
      set: (_, key, value) => define(items, key, String(value)),
    });
    define(self, name, storage);
  }

  // A document that finds nothing there and so reloads itself, or leaves for a login, would do that without end.
  const { stop } = self;
  addEventListener('beforeunload', () => {
    if (isAsked && !navigator.userActivation?.hasBeenActive) queueMicrotask(stop);
  });
})();
