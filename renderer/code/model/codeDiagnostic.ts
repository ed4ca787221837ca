import { diagnosticKey } from './fileUri';

/** One problem at one place; lines and columns count from 1. */
export interface CodeDiagnostic {
  fileUri: string;
  fileName: string;
  line: number;
  column: number;
  endLine: number;
  endColumn: number;
  code?: string | number;
  /** The version of the document that the problem was found in. */
  version?: number;
  message: string;
  severity: 'error' | 'warning' | 'info' | 'hint';
  source?: string;
}

export interface DiagnosticCounts {
  errors: number;
  warnings: number;
}

export function countDiagnosticsByFile(diagnostics: readonly CodeDiagnostic[]): Map<string, DiagnosticCounts> {
  const counts = new Map<string, DiagnosticCounts>();
  for (const { fileUri, severity } of diagnostics) {
    const key = diagnosticKey(fileUri);
    const { errors, warnings } = counts.get(key) ?? { errors: 0, warnings: 0 };
    counts.set(key, {
      errors: errors + Number(severity === 'error'),
      warnings: warnings + Number(severity === 'warning'),
    });
  }
  return counts;
}

export function diagnosticCountsFor(counts: ReadonlyMap<string, DiagnosticCounts>, uri: string): DiagnosticCounts {
  return counts.get(diagnosticKey(uri)) ?? { errors: 0, warnings: 0 };
}
