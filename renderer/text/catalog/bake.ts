/*
 * Holds the texts for baking a model, on the device or on the server, and for opening the result.
 */
import type { TextRows } from './rows';

/**
 * French keeps the word bake, so its sentences are built around it as a noun. Only the server
 * variant comes with a note about credits. hideManifest and previewManifest are the two labels of
 * one toggle, and openOutputTitle spells out that openOutput leads to a folder.
 */
export const bake = {
  title: ['Bake', '베이크', 'Bake'],
  idle: ['Ready to bake', '베이크할 준비가 되었습니다', 'Prêt pour le bake'],
  hint: [
    'Bake the model to package it for your engine.',
    '모델을 베이크해 엔진용 패키지로 만드세요.',
    'Lancez le bake du modèle pour le préparer pour votre moteur.',
  ],
  noActivity: ['No bakes yet', '아직 베이크 기록이 없습니다', 'Aucun bake pour le moment'],
  outputPackage: ['Output package', '결과물 패키지', 'Paquet de résultats'],
  baking: ['Baking…', '베이크 중…', 'Bake en cours…'],
  startLocal: ['Bake on this device', '이 기기에서 베이크', 'Lancer le bake sur cet appareil'],
  startServer: ['Bake on the server', '서버에서 베이크', 'Lancer le bake sur le serveur'],
  serverTitle: ['Server bake', '서버 베이크', 'Bake sur le serveur'],
  hideManifest: ['Hide manifest', '매니페스트 숨기기', 'Masquer le manifeste'],
  previewManifest: ['Preview manifest', '매니페스트 미리보기', 'Aperçu du manifeste'],
  openOutput: ['Open output', '결과물 열기', 'Ouvrir le résultat'],
  openOutputTitle: [
    'Open the folder of the baked output',
    '베이크한 결과물의 폴더 열기',
    'Ouvrir le dossier du résultat du bake',
  ],
  creditNote: [
    'Baking on the server uses credits.',
    '서버에서 베이크하면 크레딧이 사용됩니다.',
    'Le bake sur le serveur consomme des crédits.',
  ],
} as const satisfies TextRows;
