import type { FeatureLiterals } from './rows';

export const media: FeatureLiterals = {
  english: [
    ['workspace', '작업 공간', 'espace de travail'],
    ['Category history', '카테고리 히스토리', 'Historique de la catégorie'],
    ['Recent history', '최근 히스토리', 'Historique récent'],
    ['Loading category history', '카테고리 히스토리를 불러오는 중', 'Chargement de l’historique de la catégorie'],
    [
      'This category has no results yet.',
      '이 카테고리에는 아직 결과가 없습니다.',
      'Cette catégorie n’a encore aucun résultat.',
    ],
    ['Mock', '모의 결과', 'Simulation'],
    ['Mock result', '모의 결과'],
  ],
  korean: [
    ['Launcher icon', '런처 아이콘', 'Icône de lancement'],
    ['Logo / title', '로고·타이틀', 'Logo / titre'],
    ['Sentence', '문장', 'Phrase'],
    ['Delete sentence', '문장 삭제'],
    ['Add sentence', '문장 추가'],
    ['Emotion', '감정'],
    ['Enter a sentence.', '문장을 입력해 주세요.'],
    ['Enter another sentence.', '추가 문장을 입력해 주세요.'],
    ['Generating...', '생성 중...', 'Génération…'],
    ['Copied', '복사됨', 'Copié'],
    [
      'Only image files can be uploaded.',
      '이미지 파일만 업로드할 수 있습니다.',
      'Seuls les fichiers image peuvent être importés.',
    ],
    [
      'Only document files can be uploaded.',
      '문서 파일만 업로드할 수 있습니다.',
      'Seuls les documents peuvent être importés.',
    ],
    [
      'Create a channel before uploading attachments.',
      '첨부파일을 업로드하려면 먼저 채널을 만드세요.',
      'Créez un canal avant d’importer des pièces jointes.',
    ],
    [
      'Enter a prompt or upload a reference image to generate!',
      '프롬프트를 입력하거나 참조 이미지를 업로드해 생성하세요!',
      'Saisissez une consigne ou importez une image de référence pour générer !',
    ],
    ['Upload an image', '이미지 업로드하기', 'Importer une image'],
    ['Upload an image.', '이미지를 업로드해 주세요.', 'Importez une image.'],
    ['Upload a source image', '소스 이미지 업로드', 'Importer une image source'],
  ],
};
