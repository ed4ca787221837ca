/*
 * Holds the texts of the form that creates a folder.
 */
import type { TextRows } from './rows';

/**
 * colorAria takes the colour as {{color}}, while color is the plain field label. Creating… also
 * stands in newProject, so its French, Création…, can only change in both places.
 */
export const newFolder = {
  title: ['New folder', '새 폴더', 'Nouveau dossier'],
  subtitle: [
    'Folders group the WorkChannels of a project.',
    '폴더로 프로젝트의 워크채널을 묶어서 관리하세요.',
    'Les dossiers regroupent les canaux de travail d’un projet.',
  ],
  create: ['Create folder', '폴더 만들기', 'Créer le dossier'],
  creating: ['Creating…', '만드는 중…', 'Création…'],
  nameLabel: ['Folder name', '폴더 이름', 'Nom du dossier'],
  namePlaceholder: ['e.g. Characters', '예: 캐릭터', 'p. ex. Personnages'],
  color: ['Color', '색상', 'Couleur'],
  colorAria: ['Color {{color}}', '색상 {{color}}', 'Couleur {{color}}'],
  createFailed: ['Could not create the folder.', '폴더를 만들지 못했습니다.', 'Impossible de créer le dossier.'],
} as const satisfies TextRows;
