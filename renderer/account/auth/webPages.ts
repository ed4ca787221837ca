import { getRuntimeConfig } from '../../core/runtimeConfig';

/** The service's web pages that the account services open. */
export const WEB_PATHS = {
  login: '/auth/login',
  /** Issues the one-time code of a sign-in. */
  nativeLogin: '/auth/native',
  validation: '/mypage/validation',
} as const;

export const webBaseUrl = (): string => getRuntimeConfig().quorvelWebUrl.replace(/\/$/, '');

export const webPageUrl = (page: keyof typeof WEB_PATHS): string => webBaseUrl() + WEB_PATHS[page];
