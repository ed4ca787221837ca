type Listener = Parameters<typeof window.addEventListener>;

/** Where a test may put something of its own, or replace something. */
function places(): object[] {
  const prototypes = Reflect.ownKeys(globalThis)
    .filter((key) => /^[A-Z]/.test(String(key)))
    .map((key) => Reflect.get(globalThis, key)?.prototype)
    .filter((prototype) => prototype instanceof EventTarget);
  return [globalThis, navigator, document, ...new Set(prototypes)];
}

/** Test files share a page, at half the price of a new one for each. Returns what makes it as good as new. */
export function rememberPage(): () => void {
  const before = places().map((place) => ({ place, properties: Object.getOwnPropertyDescriptors(place) }));
  // What is written to these is kept elsewhere.
  const values = Reflect.ownKeys(globalThis)
    .filter((key) => Reflect.getOwnPropertyDescriptor(globalThis, key)?.set)
    .map((key) => ({ key, value: Reflect.get(globalThis, key) }));

  const forgetListeners = [window, document].map((target) => {
    const add = target.addEventListener;
    const added: Listener[] = [];
    target.addEventListener = (...listener: Listener) => {
      added.push(listener);
      add.apply(target, listener);
    };
    return () => {
      for (const listener of added) target.removeEventListener(...listener);
    };
  });

  return () => {
    for (const forget of forgetListeners) forget();
    for (const { key, value } of values) {
      if (Reflect.get(globalThis, key) !== value) Reflect.set(globalThis, key, value);
    }
    for (const { place, properties } of before) {
      for (const key of Reflect.ownKeys(place)) if (!Object.hasOwn(properties, key)) Reflect.deleteProperty(place, key);
      Object.defineProperties(place, properties);
    }
    for (const element of [document.documentElement, document.head, document.body]) {
      for (const name of element.getAttributeNames()) element.removeAttribute(name);
    }
    document.head.replaceChildren();
    document.body.replaceChildren();
    localStorage.clear();
    sessionStorage.clear();
    history.replaceState(null, '', '/');
  };
}
