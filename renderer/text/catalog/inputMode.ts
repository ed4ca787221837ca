/*
 * Names the ways in which work can start, such as from a prompt, an image or an existing asset.
 */
import type { TextRows } from './rows';

/**
 * inputModeDesc explains the same eight keys, so one mode identifier can select both the name and
 * its explanation.
 */
export const inputMode = {
  prompt_only: ['Prompt Only', '프롬프트만', 'Consigne seule'],
  prompt_with_reference: ['Prompt + Reference Image', '프롬프트 + 레퍼런스 이미지', 'Consigne + image de référence'],
  source_image_with_prompt: ['Source Image + Prompt', '소스 이미지 + 프롬프트', 'Image source + consigne'],
  existing_asset: ['Existing Asset', '기존 에셋', 'Ressource existante'],
  existing_project_context: ['Existing Project Context', '기존 프로젝트 컨텍스트', 'Contexte du projet existant'],
  manual_start: ['Manual Start', '수동 시작', 'Démarrage manuel'],
  document: ['Document', '문서', 'Document'],
  none: ['Manual / None', '수동 / 없음', 'Manuel / aucun'],
} as const satisfies TextRows;
