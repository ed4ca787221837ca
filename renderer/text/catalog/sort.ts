/*
 * Labels for the orders in which lists can be sorted.
 */
import type { TextRows } from './rows';

/**
 * The alphabetical ranges are part of the translation: A–Z in English and French, 가–하 in Korean.
 */
export const sort = {
  updated: ['Recently updated', '최근 업데이트순', 'Mis à jour récemment'],
  created: ['Recently created', '최근 생성순', 'Créés récemment'],
  name: ['Name (A–Z)', '이름순 (가–하)', 'Nom (A–Z)'],
  channels: ['Most WorkChannels', '워크채널 많은 순', 'Le plus de canaux de travail'],
  project: ['Project (A–Z)', '프로젝트순 (가–하)', 'Projet (A–Z)'],
} as const satisfies TextRows;
