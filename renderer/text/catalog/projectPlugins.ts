/*
 * Texts for a project's plugin list, mostly for when it has nothing to show: no plugins, no answer
 * from the server, or no category chosen.
 */
import type { TextRows } from './rows';

/**
 * `satisfies TextRows` makes the compiler reject a row that lacks one of the three languages,
 * while `as const` keeps the keys and texts as literal types.
 */
export const projectPlugins = {
  manage: ['Manage plugins', '플러그인 관리', 'Gérer les extensions'],
  emptyTitle: ['No plugins available', '사용할 수 있는 플러그인이 없습니다', 'Aucune extension disponible'],
  emptyDescription: [
    'Install another category or add a plugin to this category.',
    '다른 카테고리를 설치하거나 이 카테고리에 플러그인을 추가하세요.',
    'Installez une autre catégorie ou ajoutez une extension à celle-ci.',
  ],
  offlineDescription: [
    'The server did not answer. These plugins are back as soon as it does.',
    '서버가 응답하지 않습니다. 서버에 연결되면 플러그인을 다시 사용할 수 있습니다.',
    'Le serveur n’a pas répondu. Ces extensions reviendront dès qu’il répondra.',
  ],
  noCategoryTitle: ['No category selected', '선택한 카테고리가 없습니다', 'Aucune catégorie sélectionnée'],
  noCategoryDescription: [
    'Choose a category to see its plugins.',
    '카테고리를 선택하면 플러그인이 표시됩니다.',
    'Choisissez une catégorie pour voir ses extensions.',
  ],
} as const satisfies TextRows;
