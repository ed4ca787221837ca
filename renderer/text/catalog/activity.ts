/*
 * Holds the texts of the activity view, from its title and loading line to the job counts and the
 * empty state.
 */
import type { TextRows } from './rows';

/**
 * summaryLine needs four values at once, and failures have a separate text. French puts the label
 * before the number, as in Échecs : 3, so the word need not agree with the count.
 */
export const activity = {
  title: ['Activity', '활동', 'Activité'],
  titleWithRunning: ['Activity ({{count}} running)', '활동 ({{count}}개 실행 중)', 'Activité ({{count}} en cours)'],
  subtitle: [
    'Follow the jobs of your projects.',
    '프로젝트의 작업 진행 상황을 확인하세요.',
    'Suivez les tâches de vos projets.',
  ],
  openFullQueue: ['Open full queue', '전체 작업 현황 열기', 'Ouvrir la file d’attente complète'],
  loading: ['Loading activity…', '활동을 불러오는 중…', 'Chargement de l’activité…'],
  queueHeading: ['Queue: {{scope}}', '작업 현황: {{scope}}', 'File d’attente : {{scope}}'],
  summaryLine: [
    '{{active}} active · {{running}} running · {{queued}} queued · {{succeeded}} done',
    '진행 중 {{active}} · 실행 중 {{running}} · 대기 {{queued}} · 완료 {{succeeded}}',
    'Actives : {{active}} · En cours : {{running}} · En attente : {{queued}} · Terminées : {{succeeded}}',
  ],
  summaryFailed: ['{{failed}} failed', '실패 {{failed}}', 'Échecs : {{failed}}'],
  inProgress: ['In progress', '진행 중', 'En cours'],
  noJobs: ['No jobs yet', '아직 작업이 없습니다', 'Aucune tâche pour le moment'],
} as const satisfies TextRows;
