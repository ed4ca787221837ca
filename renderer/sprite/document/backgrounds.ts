/** What frames are shown on, wherever they are. Of the checkers it is the darker square. */
export const BACKGROUNDS = { checker: '#23272e', dark: '#14171c', light: '#e8e9ec' } as const;
