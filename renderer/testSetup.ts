// Most tests of plain modules say that they run without a page: they start three seconds sooner.
if (globalThis.HTMLElement) await import('./pageTestSetup');

export {};
