interface GridPlace {
  left: number;
  top: number;
  width: number;
  height: number;
}

interface GridRules {
  /** Pixels between the cards, across and down. */
  gap: number;
  /** No column gets narrower, unless there is only one. */
  minColumn: number;
}

export function columnsOf(width: number, { gap, minColumn }: GridRules): { cols: number; cardWidth: number } {
  const cols = Math.max(1, Math.floor((width + gap) / (minColumn + gap)));
  return { cols, cardWidth: (width - (cols - 1) * gap) / cols };
}

/** Deals the cards round the columns, so that their order runs across. */
export function placeCards(
  heights: readonly number[],
  { cols, cardWidth, gap }: { cols: number; cardWidth: number; gap: number },
): { places: GridPlace[]; height: number } {
  const bottoms = new Array<number>(cols).fill(0);
  const places = heights.map((height, index) => {
    const column = index % cols;
    const top = bottoms[column] ?? 0;
    bottoms[column] = top + height + gap;
    return { left: column * (cardWidth + gap), top, width: cardWidth, height };
  });
  return { places, height: Math.max(0, Math.max(...bottoms) - gap) };
}
