/** The sizes that images are generated in, with what people read. */
export const IMAGE_SIZE_LABELS = {
  '1024x1024': '1:1 (1024×1024)',
  '1536x1024': '3:2 (1536×1024)',
  '1024x1536': '2:3 (1024×1536)',
  '2048x2048': '1:1 (2048×2048)',
  '2048x1152': '16:9 (2048×1152)',
  '1152x2048': '9:16 (1152×2048)',
} as const;

export const IMAGE_SIZES = Object.keys(IMAGE_SIZE_LABELS);

/** Histories may name a ratio in place of the size. */
const RATIO_ALIASES: ReadonlyMap<string, string> = new Map([
  ['1:1', '1024x1024'],
  ['3:2', '1536x1024'],
  ['2:3', '1024x1536'],
  ['16:9', '2048x1152'],
  ['9:16', '1152x2048'],
]);

/** Gives one of the sizes for whatever an option or a history holds. */
export function normalizeImageSize(value: string | null | undefined): string {
  if (value && IMAGE_SIZES.includes(value)) return value;
  return RATIO_ALIASES.get(value ?? '') ?? '1024x1024';
}
