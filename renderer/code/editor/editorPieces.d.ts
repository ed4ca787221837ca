/** Modules of the editor's library that are imported for their side effects; it gives them no types. */
declare module 'monaco-editor/editor/*' {}
declare module 'monaco-editor/features/*' {}

// What `keepHints` needs of them.
declare module 'monaco-editor/editor/standalone/browser/standaloneServices.js' {
  export const StandaloneServices: {
    initialize(overrides: object): { createInstance(piece: unknown, ...given: unknown[]): unknown };
  };
}
declare module 'monaco-editor/platform/hover/browser/hover.js' {
  export const WorkbenchHoverDelegate: unknown;
}
declare module 'monaco-editor/base/browser/ui/hover/hoverDelegateFactory.js' {
  export function setHoverDelegateFactory(make: (placement: string, instantHover: boolean) => unknown): void;
}
