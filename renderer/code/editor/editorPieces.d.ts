/** Parts of the editor's library that are loaded for nothing but to be there; it gives them no types. */
declare module 'monaco-editor/editor/*' {}
declare module 'monaco-editor/features/*' {}
