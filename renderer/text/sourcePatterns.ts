/**
 * Turns Korean sentences with a changing part into English or French. The list is searched from
 * the top, and `translateSourceText` replaces the match with the template of its language. "3개 항목을
 * 삭제했습니다." misses the singular rule, matches the plural one with 3 as its group, and becomes
 * "Deleted 3 items."
 */
interface SourcePattern {
  /**
   * Anchored at both ends, so a match covers the whole text and no Korean is left around the
   * replacement. Without the `g` flag, `test` keeps no position between calls.
   */
  pattern: RegExp;
  /**
   * `$1` and `$2` are filled by `String.replace`, so each number needs its group in the pattern.
   */
  english: string;
  french: string;
}

/** Korean texts that carry a number or a name. The first that matches wins, so the singular stands before the plural. */
const SOURCE_PATTERNS: readonly SourcePattern[] = (
  [
    [/^1개 항목을 다운로드했습니다\.$/, 'Downloaded 1 item.', '1 élément téléchargé.'],
    [/^1개 항목을 삭제했습니다\.$/, 'Deleted 1 item.', '1 élément supprimé.'],
    [/^1초$/, '1 second', '1 seconde'],
    [/^1 크레딧$/, '1 credit', '1 crédit'],
    [/^(\d+)개 항목을 다운로드했습니다\.$/, 'Downloaded $1 items.', '$1 éléments téléchargés.'],
    [/^(\d+)개 항목을 삭제했습니다\.$/, 'Deleted $1 items.', '$1 éléments supprimés.'],
    [/^플러그인: (.*)$/, 'Plugin: $1', 'Extension : $1'],
    [/^프로젝트 (\d+)$/, 'Project $1', 'Projet $1'],
    [/^기획 세션 (\d+)$/, 'Planning session $1', 'Session de planification $1'],
    [/^(\d+)초$/, '$1 seconds', '$1 secondes'],
    [/^문장 (\d+) 대사$/, 'Line $1 dialogue', 'Réplique $1'],
    [
      /^최대 ([\d,.\s]+)자를 초과했어요\.$/,
      'The maximum of $1 characters has been exceeded.',
      'La limite de $1 caractères est dépassée.',
    ],
    [
      /^([\d,.\s]+)자까지 같은 요금이 적용돼요\.$/,
      'The same price applies up to $1 characters.',
      'Le même tarif s’applique jusqu’à $1 caractères.',
    ],
    [/^(.*) 파일이 다운로드되었습니다\.$/, '$1 file downloaded.', 'Fichier $1 téléchargé.'],
    [/^(.*) 변환 중…$/, 'Converting to $1…', 'Conversion vers $1…'],
    [/^(.*) 다시 생성$/, 'Regenerate $1', 'Régénérer $1'],
    [/^(.*) 삭제$/, 'Delete $1', 'Supprimer $1'],
    [/^삭제 이유: (.*)$/, 'Removal reason: $1', 'Motif de suppression : $1'],
    [/^배너 (\d+)$/, 'Banner $1', 'Bannière $1'],
    [/^(\d+)번째 배너로 이동$/, 'Go to banner $1', 'Aller à la bannière $1'],
    [/^([\d,.\s]+) 크레딧$/, '$1 credits', '$1 crédits'],
    [
      /^최대 (\d+)개의 파일만 첨부할 수 있습니다\.$/,
      'You can attach up to $1 files.',
      'Vous pouvez joindre jusqu’à $1 fichiers.',
    ],
    [
      /^파일 크기는 ([\d.]+)MB를 초과할 수 없습니다: (.*)$/,
      'Files must not exceed $1 MB: $2',
      'Les fichiers ne doivent pas dépasser $1 Mo : $2',
    ],
    [
      /^(\d+)개의 파일만 추가되었습니다\. \(최대 (\d+)개\)$/,
      'Only $1 files were added (maximum $2).',
      'Seuls $1 fichiers ont été ajoutés (maximum $2).',
    ],
  ] as const
).map(([pattern, english, french]) => ({ pattern, english, french }));

/**
 * Undefined when nothing fits. Literal entries are looked up before this: "프로젝트 삭제" would
 * otherwise become "Delete 프로젝트".
 */
export const findSourcePattern = (text: string) => SOURCE_PATTERNS.find(({ pattern }) => pattern.test(text));
