import type { FeatureLiterals } from './rows';

export const account: FeatureLiterals = {
  english: [
    ['/ year', '/ year', '/ an'],
    ['/ month', '/ month', '/ mois'],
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
