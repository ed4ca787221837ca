// The few texts that the host shows by itself, outside the page: dialog titles, the connection-error page and the page
// that the sign-in loopback sends to the browser. Every other message of the host is English.
import { normalizeLanguage, type UiLanguage } from '../shared/uiLanguage';

interface NativeTexts {
  connectionTitle: string;
  connectionDetail: string;
  retryConnection: string;
  loginTitle: string;
  projectDirectory: string;
  exportDirectory: string;
  signedIn: string;
  missingCode: string;
  signedInDetail: string;
  missingCodeDetail: string;
  startFailed: string;
  browserMissing: string;
  browserForbidden: string;
  browserSilent: string;
  profileInUse: string;
}

const english: NativeTexts = {
  connectionTitle: 'Unable to connect to the service',
  connectionDetail: 'Check your internet connection and try again. Your local files are still stored on this device.',
  retryConnection: 'Try again',
  loginTitle: 'Sign in to Quorvel',
  projectDirectory: 'Select project directory',
  exportDirectory: 'Select export directory',
  signedIn: 'Signed in',
  missingCode: 'Missing code',
  signedInDetail: 'You can close this tab and return to QUORVEL Desktop.',
  missingCodeDetail: 'No sign-in code was provided. Return to QUORVEL Desktop and try again.',
  startFailed: 'Quorvel Desktop could not start',
  browserMissing: 'Quorvel Desktop needs Chromium, Chrome or Edge on this computer.',
  browserForbidden:
    'The settings of this computer forbid other programs to use its browser (“remote debugging”). Ask whoever manages the computer to allow it, or install another one of Chromium, Chrome and Edge.',
  browserSilent: 'The browser has not answered for a minute. Restart the computer, then try again.',
  profileInUse:
    'Quorvel Desktop is already running. If you see no window of it, wait a moment or restart the computer, then try again.',
};

const korean: NativeTexts = {
  connectionTitle: '서비스에 연결할 수 없습니다',
  connectionDetail: '인터넷 연결을 확인한 뒤 다시 시도해 주세요. 로컬 파일은 이 기기에 그대로 보관되어 있습니다.',
  retryConnection: '다시 연결',
  loginTitle: 'Quorvel에 로그인',
  projectDirectory: '프로젝트 폴더 선택',
  exportDirectory: '내보내기 폴더 선택',
  signedIn: '로그인 완료',
  missingCode: '로그인 코드 없음',
  signedInDetail: '이 탭을 닫고 QUORVEL Desktop으로 돌아가세요.',
  missingCodeDetail: '로그인 코드가 전달되지 않았습니다. QUORVEL Desktop으로 돌아가 다시 시도하세요.',
  startFailed: 'Quorvel Desktop을 시작할 수 없습니다',
  browserMissing: 'Quorvel Desktop을 사용하려면 이 컴퓨터에 Chromium, Chrome 또는 Edge가 필요합니다.',
  browserForbidden:
    '이 컴퓨터의 설정이 다른 프로그램의 브라우저 사용(“원격 디버깅”)을 금지하고 있습니다. 컴퓨터 관리자에게 허용을 요청하거나 Chromium, Chrome, Edge 중 다른 브라우저를 설치하세요.',
  browserSilent: '브라우저가 1분 동안 응답하지 않았습니다. 컴퓨터를 다시 시작한 뒤 다시 시도하세요.',
  profileInUse:
    'Quorvel Desktop이 이미 실행 중입니다. 창이 보이지 않으면 잠시 기다리거나 컴퓨터를 다시 시작한 뒤 다시 시도하세요.',
};

const french: NativeTexts = {
  connectionTitle: 'Impossible de se connecter au service',
  connectionDetail:
    'Vérifiez votre connexion Internet, puis réessayez. Vos fichiers locaux sont toujours conservés sur cet appareil.',
  retryConnection: 'Réessayer',
  loginTitle: 'Se connecter à Quorvel',
  projectDirectory: 'Choisir le dossier du projet',
  exportDirectory: 'Choisir le dossier d’exportation',
  signedIn: 'Connexion réussie',
  missingCode: 'Code manquant',
  signedInDetail: 'Vous pouvez fermer cet onglet et revenir à QUORVEL Desktop.',
  missingCodeDetail: 'Aucun code de connexion fourni. Revenez à QUORVEL Desktop et réessayez.',
  startFailed: 'Impossible de démarrer Quorvel Desktop',
  browserMissing: 'Quorvel Desktop a besoin de Chromium, Chrome ou Edge sur cet ordinateur.',
  browserForbidden:
    'Les réglages de cet ordinateur interdisent aux autres programmes d’utiliser son navigateur (« débogage à distance »). Demandez à la personne qui gère l’ordinateur de l’autoriser, ou installez un autre navigateur parmi Chromium, Chrome et Edge.',
  browserSilent: 'Le navigateur n’a pas répondu pendant une minute. Redémarrez l’ordinateur, puis réessayez.',
  profileInUse:
    'Quorvel Desktop est déjà ouvert. Si vous ne voyez pas sa fenêtre, patientez un instant ou redémarrez l’ordinateur, puis réessayez.',
};

export const nativeMessages: Readonly<Record<UiLanguage, NativeTexts>> = {
  en: english,
  ko: korean,
  'fr-FR': french,
  'fr-CA': french,
};

/** English for a locale that there are no texts for. */
export const nativeLocale = (value: unknown): UiLanguage => normalizeLanguage(value) ?? 'en';
