import type { FeatureLiterals } from './rows';

export const projects: FeatureLiterals = {
  english: [
    ['Plugin', '플러그인'],
    ['Show previous items', '이전 항목 보기'],
    ['Show next items', '다음 항목 보기'],
    ['Game planning', '게임 기획'],
    ['Sound', '사운드'],
    ['Code Editor', '코드 에디터'],
    ['Sprite Editor', '스프라이트 에디터'],
    ['Project settings', '프로젝트 설정'],
    ['Manage project details and result storage.', '프로젝트 정보와 결과 저장 방식을 관리합니다.'],
    ['Project name', '프로젝트 이름'],
    ['Description', '설명'],
    ['Save', '저장'],
    ['Saving', '저장 중', 'Enregistrement'],
    ['Automatically save results', '결과 자동 저장', 'Enregistrer automatiquement les résultats'],
    [
      'Save completed files in the project folder. History is always kept.',
      '완료된 결과 파일을 프로젝트 폴더에 저장합니다. 기록은 항상 유지됩니다.',
      'Enregistre les fichiers terminés dans le dossier du projet. L’historique est toujours conservé.',
    ],
    [
      'Saved on this device, but not on the server. Check the connection and retry.',
      '이 기기에는 저장했지만 서버에는 반영하지 못했습니다. 연결을 확인하고 다시 시도하세요.',
      'Enregistré sur cet appareil, mais pas sur le serveur. Vérifiez la connexion et réessayez.',
    ],
    ['Retry server sync', '서버 동기화 다시 시도', 'Relancer la synchronisation avec le serveur'],
    ['Delete local files', '로컬 파일 삭제'],
    [
      "Delete this project's data from this device.",
      '이 기기의 프로젝트 데이터를 삭제합니다.',
      'Supprime les données de ce projet de cet appareil.',
    ],
    ['Delete', '삭제'],
    ['Disconnect', '연결 해제', 'Déconnecter'],
    ['Unknown plugin', '알 수 없는 플러그인', 'Extension inconnue'],
    [
      'The project was created, but its cover could not be saved. Choose another image, or remove it.',
      '프로젝트는 만들어졌지만 커버를 저장하지 못했습니다. 다른 이미지를 선택하거나 이미지를 제거하세요.',
      'Le projet a été créé, mais sa couverture n’a pas pu être enregistrée. Choisissez une autre image ou retirez-la.',
    ],
    [
      'No QUORVEL project metadata (.quorvel/project.json) found in the selected folder.',
      '선택한 폴더에 QUORVEL 프로젝트 정보(.quorvel/project.json)가 없습니다.',
      'Le dossier sélectionné ne contient aucune donnée de projet QUORVEL (.quorvel/project.json).',
    ],
  ],
};
