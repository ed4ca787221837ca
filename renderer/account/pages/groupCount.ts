import { formatCredits } from '../../text';

/** Groups the number in a counted text: "9,500 credits each month". */
export const groupCount = (text: string, count: number, language: string): string =>
  text.replace(String(count), () => formatCredits(count, language));
