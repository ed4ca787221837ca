/** How the questions of a sound are asked: all of them, with the given answers only, and never without a question. */
export const AUDIO_CURATION_RULES = { requireAll: true, allowEmpty: false, allowCustom: false } as const;
