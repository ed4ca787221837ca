import { z } from 'zod';

const CodeSymbol = z.object({
  name: z.string(),
  kind: z.enum(['class', 'interface', 'function', 'method', 'type', 'variable']),
  line: z.int().min(1).optional(),
});

const SourceReference = z.object({
  type: z.string(),
  target: z.string(),
  /** How the target finds its file. */
  resolution: z.enum(['path', 'module', 'symbol']),
  /** Whether it lies outside the project. */
  external: z.boolean().optional(),
});
export type SourceReference = z.infer<typeof SourceReference>;

/** What one file tells of itself. */
export const SourceAnalysis = z.object({
  language: z.string().nullable(),
  symbols: z.array(CodeSymbol),
  references: z.array(SourceReference),
  externalDependencies: z.array(z.object({ name: z.string(), kind: z.string() })),
});
export type SourceAnalysis = z.infer<typeof SourceAnalysis>;

export const CodeGraphFileEntry = z.object({
  /** Relative to the code folder, with "/". */
  path: z.string(),
  size: z.number().min(0),
  modifiedAtMs: z.number().min(0),
  /** null for a file that wasn't read. */
  contentHash: z.string().nullable(),
  analysisComplete: z.boolean().optional(),
  analysis: SourceAnalysis,
});
export type CodeGraphFileEntry = z.infer<typeof CodeGraphFileEntry>;

/** What is known of the files of a code folder, by their paths. */
export interface KnownFiles {
  rootPath: string;
  entries: ReadonlyMap<string, CodeGraphFileEntry>;
}
