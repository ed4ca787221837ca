/** Japanese and Chinese break between any two characters, Korean only between its words. For `data-unspaced`. */
export const hasNoSpaces = (text: string): boolean =>
  /[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Han}]/u.test(text) && !/\p{Script=Hangul}/u.test(text);
