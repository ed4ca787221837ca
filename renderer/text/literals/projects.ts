import type { FeatureLiterals } from './rows';

export const projects: FeatureLiterals = {
  english: [
    [
      "The project's record could not be read. Try again.",
      '프로젝트 정보를 읽지 못했습니다. 다시 시도하세요.',
      'Les données du projet n’ont pas pu être lues. Réessayez.',
    ],
    ['Plugin', '플러그인'],
    ['Show previous items', '이전 항목 보기', 'Afficher les éléments précédents'],
    ['Show next items', '다음 항목 보기', 'Afficher les éléments suivants'],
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
    // Errors
    [
      'Invalid project details.',
      '프로젝트 이름이나 설명이 올바르지 않습니다.',
      'Le nom ou la description du projet n’est pas valide.',
    ],
    [
      'The result could not be attributed to this request. Refresh history to check the server result; automatic saving is paused.',
      '이 결과물이 요청과 일치하는지 확인하지 못했습니다. 히스토리를 새로고침해 서버의 결과물을 확인해 주세요. 자동 저장은 일시 중지되었습니다.',
      'Ce résultat n’a pas pu être associé à cette demande. Actualisez l’historique pour le vérifier ; l’enregistrement automatique est suspendu.',
    ],
    [
      'No answer came. The request may have arrived all the same: check history before you generate again.',
      '응답을 받지 못했습니다. 요청이 접수되었을 수 있으니 다시 생성하기 전에 히스토리를 확인해 주세요.',
      'Aucune réponse reçue. La demande est peut-être arrivée : consultez l’historique avant de relancer la génération.',
    ],
    ["The project's folder is missing.", '프로젝트 폴더가 없습니다.', 'Le dossier du projet est introuvable.'],
    [
      'The record of an interrupted operation is damaged.',
      '중단된 작업의 기록이 손상되었습니다.',
      'La trace d’une opération interrompue est endommagée.',
    ],
    ['Project not found.', '해당 프로젝트가 없습니다.', 'Projet introuvable.'],
    [
      'Project creation failed and its local draft could not be cleaned up.',
      '프로젝트를 만들지 못했고 만들다 만 폴더도 정리하지 못했습니다.',
      'La création du projet a échoué et son ébauche locale n’a pas pu être nettoyée.',
    ],
    [
      'Project ownership could not be verified. The folder was not deleted.',
      '이 프로젝트의 폴더인지 확인할 수 없어 폴더를 삭제하지 않았습니다.',
      'Impossible de vérifier que ce dossier appartient au projet. Le dossier n’a pas été supprimé.',
    ],
    [
      'Cover must be an image file (PNG, JPEG, WebP, or GIF).',
      '커버는 이미지 파일(PNG, JPEG, WebP, GIF)이어야 합니다.',
      'La couverture doit être un fichier image (PNG, JPEG, WebP ou GIF).',
    ],
    [
      'Cover must be PNG, JPEG, WebP, or GIF.',
      '커버는 PNG, JPEG, WebP, GIF 형식이어야 합니다.',
      'La couverture doit être au format PNG, JPEG, WebP ou GIF.',
    ],
    [
      'Cover image must be 5 MB or smaller.',
      '커버 이미지는 5MB 이하여야 합니다.',
      'L’image de couverture ne doit pas dépasser 5 Mo.',
    ],
    ['Could not read the image file.', '이미지 파일을 읽지 못했습니다.', 'Impossible de lire le fichier image.'],
    [
      'This project is already being imported.',
      '이미 가져오는 중인 프로젝트입니다.',
      'Ce projet est déjà en cours d’importation.',
    ],
    [
      'That project no longer exists on the server.',
      '서버에 더 이상 없는 프로젝트입니다.',
      'Ce projet n’existe plus sur le serveur.',
    ],
    [
      'An earlier import needs recovery before retrying.',
      '다시 시도하기 전에 이전 가져오기를 정리해야 합니다.',
      'Une importation précédente doit d’abord être nettoyée.',
    ],
    [
      'Import failed and cleanup requires recovery.',
      '가져오지 못했고 남은 파일도 정리하지 못했습니다.',
      'L’importation a échoué et doit être nettoyée.',
    ],
    [
      'Disconnect the local project before deleting it from the server.',
      '서버에서 삭제하기 전에 로컬 프로젝트의 연결을 해제하세요.',
      'Déconnectez le projet local avant de le supprimer du serveur.',
    ],
    [
      'Resolve the project import before deleting it from the server.',
      '서버에서 삭제하기 전에 프로젝트 가져오기를 정리하세요.',
      'Terminez l’importation du projet avant de le supprimer du serveur.',
    ],
    [
      "This project's server connection is unavailable for the current account. Sign in to the linked account or disconnect and import the project again.",
      '현재 계정으로는 이 프로젝트의 서버 연결을 사용할 수 없습니다. 연결된 계정으로 로그인하거나, 연결을 해제한 뒤 프로젝트를 다시 가져오세요.',
      'La connexion de ce projet au serveur n’est pas disponible pour ce compte. Connectez-vous au compte associé, ou déconnectez le projet et importez-le à nouveau.',
    ],
    [
      'Interrupted — the app closed before this job finished.',
      '중단됨 — 작업이 끝나기 전에 앱이 종료되었습니다.',
      'Interrompu — l’application s’est fermée avant la fin de la tâche.',
    ],
  ],
};
