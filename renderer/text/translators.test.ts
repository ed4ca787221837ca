/*
 * Checks the translators for texts that are written in place instead of behind keys.
 * `translateToFrench` throws when it has no entry, while the other two give an unknown text back
 * unchanged. The rows hold a text and what it should become in each language.
 */
import { describe, expect, it } from 'vitest';
import { translateToFrench } from './compile/french';
import { translateSourceText } from './sourceText';
import { translateUiText } from './uiText';

describe('translateToFrench', () => {
  // Placeholders such as `{{size}}` must come through untouched, since they are filled after
  // translation.
  it.each([
    ['Email', 'E-mail', 'Courriel'],
    ['Enter a valid email address.', 'Saisissez une adresse e-mail valide.', 'Saisissez une adresse courriel valide.'],
    ['Email newsletter', 'Newsletter par e-mail', 'Infolettre par courriel'],
    [
      'File size cannot exceed {{size}}: {{files}}',
      'La taille des fichiers ne peut pas dépasser {{size}} : {{files}}',
      'La taille des fichiers ne peut pas dépasser {{size}} : {{files}}',
    ],
    ['Cloud', 'Cloud', 'Infonuagique'],
    ['', '', ''],
  ])('gives both regions their own words for %j', (text, france, canada) => {
    expect(translateToFrench(text)).toBe(france);
    // The region is compared exactly: `fr-ca` in small letters gets the words of France.
    expect(translateToFrench(text, 'fr-ca')).toBe(france);
    expect(translateToFrench(text, 'fr-CA')).toBe(canada);
  });

  it('fails for a text without an entry', () => {
    expect(() => translateToFrench('Frame scaled ×2')).toThrow('Missing French translation: Frame scaled ×2');
  });
});

describe('translateUiText', () => {
  // "플러그인" is "Plugin" here but "Plugins" as a source text below: the `ui` entries are asked
  // first, and the source texts only for Korean that has none.
  it.each([
    ['Hide chat', 'Hide chat', '채팅 접기', 'Masquer la discussion'],
    ['채팅 접기', 'Hide chat', '채팅 접기', 'Masquer la discussion'],
    ['시작 전', 'Start', '시작 전', 'Démarrer'],
    ['프레임', 'Frame', '프레임', 'Image'],
    ['플러그인', 'Plugin', '플러그인', 'Extension'],
    ['게임 기획 문서', 'Game planning documents', '게임 기획 문서', 'Documents de planification du jeu'],
    ['/ year', '/ year', '/ year', '/ an'],
    ['', '', '', ''],
    ['Frame scaled ×2', 'Frame scaled ×2', 'Frame scaled ×2', 'Frame scaled ×2'],
  ])('shows %j in every language', (text, english, korean, french) => {
    expect(translateUiText(text, 'en')).toBe(english);
    // A language without texts of its own reads English.
    expect(translateUiText(text, 'de')).toBe(english);
    expect(translateUiText(text, 'ko')).toBe(korean);
    expect(translateUiText(text, 'fr')).toBe(french);
  });
});

describe('translateSourceText', () => {
  // "프로젝트 삭제" has its own entry, while "채널 삭제" goes through a pattern that keeps the captured word
  // in Korean. With a line break for the space no pattern fits. The `$&` in a file name survives,
  // because captured text isn't expanded again.
  it.each([
    ['새 글', 'New notice', 'Nouvelle annonce'],
    ['플러그인', 'Plugins', 'Extensions'],
    ['취소', 'Cancel', 'Annuler'],
    ['1개 항목을 삭제했습니다.', 'Deleted 1 item.', '1 élément supprimé.'],
    ['3개 항목을 삭제했습니다.', 'Deleted 3 items.', '3 éléments supprimés.'],
    ['1 크레딧', '1 credit', '1 crédit'],
    ['1,200 크레딧', '1,200 credits', '1,200 crédits'],
    [
      '파일 크기는 10MB를 초과할 수 없습니다: a$&.png',
      'Files must not exceed 10 MB: a$&.png',
      'Les fichiers ne doivent pas dépasser 10 Mo : a$&.png',
    ],
    ['플러그인: 이미지', 'Plugin: 이미지', 'Extension : 이미지'],
    ['프로젝트 삭제', 'Delete project', 'Supprimer le projet'],
    ['채널 삭제', 'Delete 채널', 'Supprimer 채널'],
    ['채널\n삭제', '채널\n삭제', '채널\n삭제'],
    ['일 결제', '', ''],
    ['한국어', '한국어', '한국어'],
    ['알 수 없는 문장', '알 수 없는 문장', '알 수 없는 문장'],
  ])('shows %j in every language', (text, english, french) => {
    expect(translateSourceText(text, 'en')).toBe(english);
    expect(translateSourceText(text, 'fr-FR')).toBe(french);
    // Korean returns before any lookup.
    expect(translateSourceText(text, 'ko')).toBe(text);
  });
});
