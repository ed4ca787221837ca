import type { FeatureLiterals } from './rows';

export const shell: FeatureLiterals = {
  english: [
    [
      'The server could not answer. Try again later.',
      '서버가 응답하지 못했습니다. 잠시 후 다시 시도해 주세요.',
      'Le serveur n’a pas pu répondre. Réessayez plus tard.',
    ],
    [
      'Could not reach the server. Check your connection.',
      '서버에 연결하지 못했습니다. 연결을 확인하세요.',
      'Impossible de joindre le serveur. Vérifiez votre connexion.',
    ],
  ],
  korean: [
    ['Home', '홈'],
    ['Library', '라이브러리'],
    ['Activity', '작업 현황'],
    ['Pricing', '가격', 'Tarifs'],
    ['Workspace', '작업 공간'],
    ['Showcase', '쇼케이스', 'Vitrine'],
    ['Documentation', '문서', 'Documentation'],
    ['Payment', '결제', 'Paiement'],
    ['Primary navigation', '기본 탐색'],
    ['Could not sign out.', '로그아웃에 실패했습니다.', 'Impossible de se déconnecter.'],
    ['My account', '마이페이지'],
    ['Current plan', '현재 플랜'],
    ['Credit balance', '크래딧 잔량'],
    ['Plans and pricing', '플랜 및 가격'],
  ],
};
