/*
 * Builds the counter and the label texts of a voice sentence editor for one language.
 */
import { formatNumber, formatQuantity, normalizeLanguage, translateKey, translateSourceText } from '../../text';

/** The texts of the editor in which the lines of a voice are written. */
export function voiceSentenceLabels(language: string, promptLength: number, maxLength: number) {
  // A language without a normalised form falls back to English for these texts.
  const text = (source: string) => translateSourceText(source, normalizeLanguage(language) ?? 'en');
  return {
    counter: `${formatNumber(promptLength, language)} / ${formatQuantity(maxLength, 'character', language)}`,
    labels: {
      title: text('문장'),
      remove: text('문장 삭제'),
      add: text('문장 추가'),
      emotion: text('감정'),
      first: text('문장을 입력해 주세요.'),
      next: text('추가 문장을 입력해 주세요.'),
      // `index` counts from zero, so index 0 is shown as 1.
      sentence: (index: number) =>
        translateKey('quantity.voiceSentence', language, { value: formatNumber(index + 1, language) }),
    },
  };
}
