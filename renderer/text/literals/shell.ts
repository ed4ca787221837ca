import type { FeatureLiterals } from './rows';

export const shell: FeatureLiterals = {
  english: [
    // The menu of text fields.
    ['Edit text', '텍스트 편집', 'Modifier le texte'],
    ['Cut', '잘라내기', 'Couper'],
    ['Copy', '복사', 'Copier'],
    ['Paste', '붙여넣기', 'Coller'],
    ['Select all', '모두 선택', 'Tout sélectionner'],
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
    [
      'The server has refused this without a reason.',
      '서버가 이유 없이 요청을 거부했습니다.',
      'Le serveur a refusé cela sans donner de raison.',
    ],
    [
      "The server's certificate is not trusted. Check the computer's clock, virus scanner and network.",
      '서버의 인증서를 신뢰할 수 없습니다. 컴퓨터의 시계와 백신 프로그램, 네트워크를 확인하세요.',
      'Le certificat du serveur n’est pas fiable. Vérifiez l’horloge, l’antivirus et le réseau de l’ordinateur.',
    ],
    [
      'The proxy of this network does not let the connection through. Check its settings.',
      '이 네트워크의 프록시가 연결을 허용하지 않습니다. 프록시 설정을 확인하세요.',
      'Le proxy de ce réseau ne laisse pas passer la connexion. Vérifiez ses réglages.',
    ],
    [
      'The server has sent a page in place of the file.',
      '서버가 파일 대신 웹 페이지를 보냈습니다.',
      'Le serveur a envoyé une page à la place du fichier.',
    ],
    ['The copy is damaged.', '사본이 손상되었습니다.', 'La copie est endommagée.'],
    ['The server has sent an empty file.', '서버가 빈 파일을 보냈습니다.', 'Le serveur a envoyé un fichier vide.'],
    [
      'The server has sent a broken file',
      '서버가 손상된 파일을 보냈습니다',
      'Le serveur a envoyé un fichier endommagé',
    ],
    [
      'No folder dialog was found: install zenity or kdialog.',
      '폴더 선택 창을 찾을 수 없습니다. zenity 또는 kdialog를 설치하세요.',
      'Aucune fenêtre de choix de dossier : installez zenity ou kdialog.',
    ],
    // Errors of the operating system
    ['The disk is full', '디스크가 가득 찼습니다', 'Le disque est plein'],
    [
      'The disk space you may use is full',
      '사용할 수 있는 디스크 공간이 가득 찼습니다',
      'L’espace disque qui vous est accordé est plein',
    ],
    ['The disk does not respond', '디스크가 응답하지 않습니다', 'Le disque ne répond pas'],
    ['This disk can only be read', '이 디스크는 읽기 전용입니다', 'Ce disque est en lecture seule'],
    ['The system does not allow access', '시스템이 접근을 허용하지 않습니다', 'Le système refuse l’accès'],
    ['The system does not allow this', '시스템이 이 작업을 허용하지 않습니다', 'Le système refuse cette opération'],
    ['This file or folder does not exist', '파일이나 폴더가 없습니다', 'Ce fichier ou dossier n’existe pas'],
    [
      'Another program is using this file or folder',
      '다른 프로그램이 이 파일이나 폴더를 사용 중입니다',
      'Un autre programme utilise ce fichier ou dossier',
    ],
    [
      'There already is a file or folder with this name',
      '같은 이름의 파일이나 폴더가 이미 있습니다',
      'Il existe déjà un fichier ou un dossier de ce nom',
    ],
    ['This name is too long', '이름이 너무 깁니다', 'Ce nom est trop long'],
    ['The disk does not accept this name', '디스크에서 사용할 수 없는 이름입니다', 'Le disque n’accepte pas ce nom'],
    [
      'This file is too large to be opened',
      '파일이 너무 커서 열 수 없습니다',
      'Ce fichier est trop volumineux pour être ouvert',
    ],
    ['This program could not be started', '프로그램을 시작할 수 없습니다', 'Ce programme n’a pas pu être démarré'],
  ],
  korean: [
    ['Home', '홈'],
    ['Library', '라이브러리'],
    ['Queue', '작업 현황'],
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
