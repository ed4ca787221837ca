/** 32-bit FNV-1a as a hexadecimal number: short, and the same for the same text. */
export function textHash(text: string): string {
  let hash = 2_166_136_261;
  for (let index = 0; index < text.length; index += 1)
    hash = Math.imul(hash ^ text.charCodeAt(index), 16_777_619) >>> 0;
  return hash.toString(16);
}
