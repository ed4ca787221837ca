// The code graph: what `boot` needs of this folder, loaded with the first workbench.
export { CodeGraphBuilder } from './codeGraphBuilder';
export { CodeGraphCache } from './codeGraphCache';
