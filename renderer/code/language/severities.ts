import type { Monaco } from '../editor/loadEditor';
import type { CodeDiagnostic } from '../model/codeDiagnostic';

type Severity = CodeDiagnostic['severity'];
type MarkerSeverity = Monaco['MarkerSeverity'][keyof Monaco['MarkerSeverity']];

/** In the order in which the protocol counts them, from 1. */
const SEVERITIES = ['error', 'warning', 'info', 'hint'] as const;
const MARKER_NAMES = { error: 'Error', warning: 'Warning', info: 'Info', hint: 'Hint' } as const;

/** From the protocol's number; what is missing or unknown is a hint. */
export const severityOf = (number: number | undefined): Severity => SEVERITIES[(number ?? 4) - 1] ?? 'hint';

export const severityNumber = (severity: Severity) => (SEVERITIES.indexOf(severity) + 1) as 1 | 2 | 3 | 4;

export const markerSeverityOf = ({ MarkerSeverity }: Monaco, severity: Severity) =>
  MarkerSeverity[MARKER_NAMES[severity]];

export const severityOfMarker = ({ MarkerSeverity }: Monaco, marked: MarkerSeverity): Severity =>
  SEVERITIES.find((severity) => MarkerSeverity[MARKER_NAMES[severity]] === marked) ?? 'hint';
