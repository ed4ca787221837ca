/**
 * One text that screens write in place instead of a key, in English, Korean and French. The French is left out where
 * another text with the same English has it.
 */
type LiteralRow = readonly [en: string, ko: string, fr?: string];

/** The literal texts of one feature, by the language that its screens write them in. */
export interface FeatureLiterals {
  readonly english?: readonly LiteralRow[];
  readonly korean?: readonly LiteralRow[];
}
