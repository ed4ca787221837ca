/*
 * Texts built around a number: amounts of items, calls, characters and credits, results of
 * deleting and downloading, and limits on files and voice text. Amounts that need a singular and a
 * plural come as a pair of keys ending in _one and _other, and the French trees gain a third key
 * ending in _many.
 */
import type { TextRows } from './rows';

/**
 * The number is filled in as {{value}}, whereas projectCard and recents call it {{count}}; the
 * name in the row has to match what the caller supplies. filesAdded takes {{max}} as well, and
 * fileSizeLimit takes {{size}} and {{files}} instead. Korean does not change the noun with the
 * number, so both rows of a pair hold the same Korean text. As an example, item_other yields
 * item_other and item_many in French, both "{{value}} éléments".
 */
export const quantity = {
  voiceSentence: ['Sentence {{value}} dialogue', '문장 {{value}} 대사', 'Réplique {{value}}'],
  deleted_one: ['Deleted {{value}} item.', '{{value}}개 항목을 삭제했습니다.', '{{value}} élément supprimé.'],
  deleted_other: ['Deleted {{value}} items.', '{{value}}개 항목을 삭제했습니다.', '{{value}} éléments supprimés.'],
  downloaded_one: [
    'Downloaded {{value}} item.',
    '{{value}}개 항목을 다운로드했습니다.',
    '{{value}} élément téléchargé.',
  ],
  downloaded_other: [
    'Downloaded {{value}} items.',
    '{{value}}개 항목을 다운로드했습니다.',
    '{{value}} éléments téléchargés.',
  ],
  voiceLimit: [
    'The limit of {{value}} characters has been exceeded.',
    '최대 {{value}}자 제한을 초과했습니다.',
    'La limite de {{value}} caractères est dépassée.',
  ],
  voiceTier: [
    'The same rate applies up to {{value}} characters.',
    '{{value}}자까지 같은 요금이 적용됩니다.',
    'Le même tarif s’applique jusqu’à {{value}} caractères.',
  ],
  running_one: ['{{value}} task in progress', '{{value}}개 진행 중', '{{value}} tâche en cours'],
  running_other: ['{{value}} tasks in progress', '{{value}}개 진행 중', '{{value}} tâches en cours'],
  justNow: ['Just now', '방금 전', 'À l’instant'],
  fileLimit: [
    'You can attach up to {{value}} files.',
    '최대 {{value}}개의 파일만 첨부할 수 있습니다.',
    'Vous pouvez joindre jusqu’à {{value}} fichiers.',
  ],
  fileSizeLimit: [
    'File size cannot exceed {{size}}: {{files}}',
    '파일 크기는 {{size}}를 초과할 수 없습니다: {{files}}',
    'La taille des fichiers ne peut pas dépasser {{size}} : {{files}}',
  ],
  filesAdded: [
    'Only {{value}} files were added. (Maximum {{max}})',
    '{{value}}개의 파일만 추가되었습니다. (최대 {{max}}개)',
    'Seuls {{value}} fichiers ont été ajoutés. (Maximum {{max}})',
  ],
  item_one: ['{{value}} item', '{{value}}개', '{{value}} élément'],
  item_other: ['{{value}} items', '{{value}}개', '{{value}} éléments'],
  call_one: ['{{value}} call', '{{value}}회', '{{value}} appel'],
  call_other: ['{{value}} calls', '{{value}}회', '{{value}} appels'],
  character_one: ['{{value}} character', '{{value}}자', '{{value}} caractère'],
  character_other: ['{{value}} characters', '{{value}}자', '{{value}} caractères'],
  credit_one: ['{{value}} credit', '{{value}} 크레딧', '{{value}} crédit'],
  credit_other: ['{{value}} credits', '{{value}} 크레딧', '{{value}} crédits'],
} as const satisfies TextRows;
