/** A gradient that belongs to a text: the same text always gets the same colours. */
export function avatarGradient(text: string): string {
  let hue = 0;
  for (let index = 0; index < text.length; index++) hue = (hue * 31 + text.charCodeAt(index)) % 360;
  return `linear-gradient(135deg, hsl(${hue} 70% 58%), hsl(${(hue + 48) % 360} 64% 46%))`;
}
