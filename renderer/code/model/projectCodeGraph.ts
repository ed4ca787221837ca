// What the code agent gets to know of a code folder with every turn. The service reads these names.

export type CodeSymbolKind = 'class' | 'interface' | 'function' | 'method' | 'type' | 'variable';

export interface CodeSymbol {
  name: string;
  kind: CodeSymbolKind;
  /** Counts from 1. */
  line?: number;
}

export interface CodeGraphNode {
  id: string;
  path: string;
  kind: 'file';
  language: string | null;
  symbols: CodeSymbol[];
}

export interface CodeGraphLink {
  from: string;
  to: string;
  type: string;
}

export interface ExternalDependency {
  name: string;
  kind: string;
}

export interface ProjectCodeGraph {
  /** Changes as soon as any file does; 0 for a folder without files. */
  graphVersion: number;
  /** Whether the folder has more than is told here. */
  truncated: boolean;
  /** The paths of all files, relative to the folder. */
  file_index: string[];
  graph: {
    meta: {
      generator: 'quorvel-desktop-unified';
      version: 2;
      truncated: boolean;
      languages: string[];
      analyzed_file_count: number;
    };
    node_count: number;
    nodes: CodeGraphNode[];
    links: CodeGraphLink[];
    external_dependencies: ExternalDependency[];
  };
}
