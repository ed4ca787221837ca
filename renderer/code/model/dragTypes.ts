/** What can be dragged within the workbench; a target takes only the types that it knows. */
export const TREE_NODES_DRAG = 'application/x-quorvel-code-tree-nodes';
export const PROJECT_ASSET_DRAG = 'application/x-quorvel-project-asset-id';
export const EDITOR_TAB_DRAG = 'application/x-quorvel-editor-tab';
