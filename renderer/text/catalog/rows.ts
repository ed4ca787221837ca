/** One text in English, Korean and French; the French row serves France and Canada. */
export type TextRow = readonly [en: string, ko: string, fr: string];

/** A group of the keyed catalogue; a group may hold one further level of groups. */
export interface TextRows {
  readonly [key: string]: TextRow | TextRows;
}
