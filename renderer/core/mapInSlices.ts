import { yieldRegularly } from './yieldRegularly';

const BETWEEN_LOOKS = 50;

/** Maps thousands of items without blocking the page. */
export async function mapInSlices<T, R>(items: readonly T[], map: (item: T, index: number) => R): Promise<R[]> {
  const yieldToPage = yieldRegularly();
  const results: R[] = [];
  for (const [index, item] of items.entries()) {
    results.push(map(item, index));
    if (index % BETWEEN_LOOKS === BETWEEN_LOOKS - 1) await yieldToPage();
  }
  return results;
}
