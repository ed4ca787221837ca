import type { ReadinessItem } from '../pieces';

interface Labelled {
  /** English, or the key of a text. */
  label: string;
}

interface Choice<Kind extends string> extends Labelled {
  kind: Kind;
  /** No two are alike. */
  options: readonly string[];
}

/** One control, as a configuration writes it. */
export type ControlSpec =
  | ({ kind: 'slider'; value?: number; unit?: string } & Labelled)
  | Choice<'segmented'>
  | Choice<'select'>
  | Choice<'chips'>
  | Choice<'materials'>
  | Choice<'presets'>
  /** Colours of CSS. */
  | ({ kind: 'swatches'; colors: readonly string[] } & Labelled)
  | ({ kind: 'colorwheel'; hue?: number; saturation?: number; tint?: number } & Labelled)
  | { kind: 'texturelist'; label?: string; items: readonly { name: string; meta?: string }[] }
  | ({ kind: 'number'; placeholder?: string; unit?: string } & Labelled)
  | ({ kind: 'toggle'; on?: boolean } & Labelled)
  | ({ kind: 'action'; primary?: boolean; creditCost?: number } & Labelled)
  | ({ kind: 'upload'; hint?: string } & Labelled)
  | { kind: 'hint'; text: string }
  | { kind: 'readiness'; items: readonly ReadinessItem[] }
  | { kind: 'availability'; state: 'available' | 'compatible' | 'verify' | 'restricted' };

export interface ControlGroupSpec {
  title?: string;
  controls: readonly ControlSpec[];
}

/** What leaves a control. Labels come as the configuration has them. */
export interface ControlReports {
  /** Without options while the slider still moves. */
  onSliderCommit?(label: string, value: number, options?: { final: true }): void;
  /** Without it an action can't be pressed. */
  onAction?(label: string): void;
}
