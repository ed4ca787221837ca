/*
 * Texts for a project's card: its number of channels, the line for a missing description, and the
 * actions on it.
 */
import type { TextRows } from './rows';

/**
 * deriveFrenchCatalog copies a row ending in _other to a _many key, so French also gets
 * channelCount_many; a different suffix here would lose that form.
 */
export const projectCard = {
  channelCount_one: ['{{count}} channel', '채널 {{count}}개', '{{count}} canal'],
  channelCount_other: ['{{count}} channels', '채널 {{count}}개', '{{count}} canaux'],
  noDescription: ['No description yet.', '아직 설명이 없습니다.', 'Aucune description pour le moment.'],
  open: ['Open {{name}}', '{{name}} 열기', 'Ouvrir {{name}}'],
  star: ['Add to Starred', '즐겨찾기에 추가', 'Ajouter aux favoris'],
  unstar: ['Remove from Starred', '즐겨찾기에서 제거', 'Retirer des favoris'],
  starProject: ['Add project to Starred', '프로젝트를 즐겨찾기에 추가', 'Ajouter le projet aux favoris'],
  unstarProject: ['Remove project from Starred', '프로젝트를 즐겨찾기에서 제거', 'Retirer le projet des favoris'],
  newProject: ['New Project', '새 프로젝트', 'Nouveau projet'],
} as const satisfies TextRows;
