/*
 * Holds the texts of the page that shows which WorkChannels can be exported, with its counts,
 * list, loading line and empty state.
 */
import type { TextRows } from './rows';

/**
 * The count rows carry a number, the readiness rows label a single state. Ready, In progress and
 * No outputs also appear in the overview group and need the same French there, because the tests
 * allow one French text for each English one. The count texts are different English strings, so
 * French is free to say En préparation there instead of En cours.
 */
export const exports = {
  eyebrow: ['Workspace', '작업 공간', 'Espace de travail'],
  title: ['Exports', '내보내기', 'Exports'],
  subtitle: [
    'See which WorkChannels are ready for your game engine.',
    '게임 엔진으로 내보낼 준비가 된 워크채널을 확인하세요.',
    'Voyez quels canaux de travail sont prêts pour votre moteur de jeu.',
  ],
  countReady: ['{{count}} ready', '준비 완료 {{count}}', 'Prêts : {{count}}'],
  countInProgress: ['{{count}} in progress', '진행 중 {{count}}', 'En préparation : {{count}}'],
  countEmpty: ['{{count}} without outputs', '결과물 없음 {{count}}', 'Sans résultat : {{count}}'],
  candidates: ['Export candidates', '내보내기 후보', 'Candidats à l’export'],
  candidatesHint: [
    'WorkChannels with selected outputs can be exported.',
    '결과물을 선택한 워크채널을 내보낼 수 있습니다.',
    'Les canaux de travail avec des résultats sélectionnés peuvent être exportés.',
  ],
  loading: ['Loading exports…', '내보내기 목록을 불러오는 중…', 'Chargement des exports…'],
  empty: ['Nothing to export yet', '아직 내보낼 항목이 없습니다', 'Rien à exporter pour le moment'],
  emptyDesc: [
    'Keep an output in a WorkChannel to export it here.',
    '워크채널에서 결과물을 유지하면 여기에서 내보낼 수 있습니다.',
    'Conservez un résultat dans un canal de travail pour l’exporter ici.',
  ],
  openWorkspace: ['Open workspace', '작업 공간 열기', 'Ouvrir l’espace de travail'],
  readinessReady: ['Ready', '준비 완료', 'Prêt'],
  readinessInProgress: ['In progress', '진행 중', 'En cours'],
  readinessEmpty: ['No outputs', '결과물 없음', 'Aucun résultat'],
} as const satisfies TextRows;
