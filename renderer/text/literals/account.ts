/*
 * Holds the account texts as rows of English, Korean and French, in that order. The list a row
 * stands in tells which wording the code writes: the English one in the first list, the Korean one
 * in the second. That wording is what a text is looked up by, so it has to match the code letter
 * for letter, down to the full stop. The rows are plain data; the index of this folder joins them
 * with those of the other features.
 */
import type { FeatureLiterals } from './rows';

/**
 * The tests of the texts set rules across all features. An English text that occurs in several
 * rows needs the same French in each, and a Korean text in the second list may stand for one
 * English text only. French takes the curved apostrophe, as in "d’abord"; a straight one fails.
 * The screen test sees only texts written directly in a translator call or tag, so a thrown
 * message that reaches the translator through a variable must be kept in step with its row by
 * hand.
 */
export const account: FeatureLiterals = {
  english: [
    ['/ year', '/ year', '/ an'],
    ['/ month', '/ month', '/ mois'],
    // What the services here throw, for `failureText`.
    [
      'Enter your email and password.',
      '이메일과 비밀번호를 입력해 주세요.',
      'Saisissez votre e-mail et votre mot de passe.',
    ],
    [
      'Sign-in succeeded but the session is unavailable.',
      '로그인은 되었지만 세션을 사용할 수 없습니다.',
      'La connexion a réussi, mais la session est indisponible.',
    ],
    [
      'Native sign-in attempt was cancelled.',
      '로그인 시도가 취소되었습니다.',
      'La tentative de connexion a été annulée.',
    ],
    [
      'Sign-in is already being completed.',
      '이미 로그인을 완료하는 중입니다.',
      'La connexion est déjà en cours de finalisation.',
    ],
    [
      'Open the browser sign-in first.',
      '먼저 브라우저 로그인을 열어 주세요.',
      'Ouvrez d’abord la connexion dans le navigateur.',
    ],
    [
      'Enter the code shown in the browser.',
      '브라우저에 표시된 코드를 입력해 주세요.',
      'Saisissez le code affiché dans le navigateur.',
    ],
    ['Sign in required.', '로그인이 필요합니다.', 'Connexion requise.'],
    ['Enter a display name.', '표시 이름을 입력해 주세요.', 'Saisissez un nom d’affichage.'],
    ['Profile unavailable.', '프로필을 사용할 수 없습니다.', 'Profil indisponible.'],
    [
      'Account changed while the request was pending.',
      '요청을 처리하는 동안 계정이 바뀌었습니다.',
      'Le compte a changé pendant la requête.',
    ],
    [
      'Account changed while this request was running.',
      '요청을 실행하는 동안 계정이 바뀌었습니다.',
      'Le compte a changé pendant l’exécution de la requête.',
    ],
    ['Invalid product.', '잘못된 상품입니다.', 'Produit non valide.'],
    ['Invalid plan.', '잘못된 플랜입니다.', 'Forfait non valide.'],
    [
      'Missing billing customer identity.',
      '결제 고객 정보가 없습니다.',
      'L’identité du client pour la facturation est manquante.',
    ],
    [
      'A billing operation is already in progress.',
      '이미 결제 작업을 진행하는 중입니다.',
      'Une opération de facturation est déjà en cours.',
    ],
    [
      'Payment authorization requires the desktop app.',
      '결제 승인에는 데스크톱 앱이 필요합니다.',
      'L’autorisation de paiement nécessite l’application de bureau.',
    ],
    [
      'Payment result does not match the order.',
      '결제 결과가 주문과 일치하지 않습니다.',
      'Le résultat du paiement ne correspond pas à la commande.',
    ],
    [
      'Billing authorization does not match the customer.',
      '결제 승인이 고객과 일치하지 않습니다.',
      'L’autorisation de facturation ne correspond pas au client.',
    ],
    [
      'The signed-in account changed. Payment was not confirmed.',
      '로그인한 계정이 바뀌어 결제를 확정하지 않았습니다.',
      'Le compte connecté a changé. Le paiement n’a pas été confirmé.',
    ],
    ['You already have this plan.', '이미 이 플랜을 이용하고 있습니다.', 'Vous avez déjà ce forfait.'],
    [
      'You already have a subscription. Change its plan instead.',
      '이미 구독 중입니다. 대신 구독의 플랜을 변경해 주세요.',
      'Vous avez déjà un abonnement. Changez plutôt son forfait.',
    ],
    [
      'The service has no record of this payment.',
      '서비스에 이 결제 기록이 없습니다.',
      'Le service n’a aucune trace de ce paiement.',
    ],
    [
      'It is not known whether this payment went through.',
      '이 결제가 처리되었는지 확인할 수 없습니다.',
      'Impossible de savoir si ce paiement a abouti.',
    ],
    [
      'The reply could not be read. Try again later.',
      '응답을 읽지 못했습니다. 나중에 다시 시도해 주세요.',
      'La réponse n’a pas pu être lue. Réessayez plus tard.',
    ],
  ],
  korean: [
    ['2D images', '2D 이미지', 'Images 2D'],
    ['Game art assets', 'Game Art 에셋', 'Ressources graphiques de jeu'],
    ['Sprite sheets', '스프라이트 시트', 'Feuilles de sprites'],
    ['Sound creation', '사운드 제작', 'Création sonore'],
    ['Sound effects', 'SFX/효과음', 'Effets sonores'],
    ['Background music', '배경음악/BGM', 'Musique de fond'],
    ['3D creation', '3D 제작', 'Création 3D'],
    ['3D generation', '3D생성', 'Génération 3D'],
    ['AI agents', 'AI 에이전트', 'Agents IA'],
    ['Next plan', '다음 플랜', 'Forfait suivant'],
    ['Plan benefits', '플랜 혜택', 'Avantages du forfait'],
    ['Resubscribe', '재구독', 'Se réabonner'],
    ['Keep current plan', '현재 플랜 유지', 'Conserver le forfait actuel'],
    // The name of the language stays as it is, and so do the halves of "매 월 5일 결제" that English needs no words for.
    ['한국어', '한국어', '한국어'],
    ['Monthly on day', '매 월', 'Chaque mois, le'],
    ['', '일 결제', ''],
    ['', '의'],
  ],
};
