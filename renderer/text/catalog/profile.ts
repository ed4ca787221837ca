/*
 * Texts for the account area, covering the signed-in menu and the invitation to sign in.
 */
import type { TextRows } from './rows';

/**
 * Each row reads English, Korean, French. guestPromoLine1 and guestPromoLine2 are one sentence cut
 * in two, so they have to be shown together and in that order.
 */
export const profile = {
  currentPlan: ['Current plan', '현재 플랜', 'Forfait actuel'],
  credits: ['Credits', '크레딧', 'Crédits'],
  myPage: ['My account', '마이페이지', 'Mon compte'],
  plansPricing: ['Plans and pricing', '플랜 및 가격', 'Forfaits et tarifs'],
  signOut: ['Sign out', '로그아웃', 'Se déconnecter'],
  signIn: ['Sign in', '로그인', 'Se connecter'],
  guestPromoLine1: ['Sign in to Quorvel', 'Quorvel에 로그인하고', 'Connectez-vous à Quorvel'],
  guestPromoLine2: ['and start creating.', '제작을 시작해 보세요.', 'et commencez à créer.'],
  accountMenu: ['Account menu for {{name}}', '{{name}} 계정 메뉴', 'Menu du compte de {{name}}'],
} as const satisfies TextRows;
