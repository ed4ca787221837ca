/*
 * Explains each input mode in a sentence, under the keys that inputMode uses for the names.
 */
import type { TextRows } from './rows';

/**
 * Most sentences tell the user what to do, while none only states that there is no structured
 * input. For source_image_with_prompt, the pair reads Source Image + Prompt and then Start from a
 * source image plus a prompt. Change a name and its explanation together, or the two may describe
 * different inputs.
 */
export const inputModeDesc = {
  prompt_only: [
    'Describe what you want in text.',
    '원하는 결과를 텍스트로 설명하세요.',
    'Décrivez ce que vous voulez sous forme de texte.',
  ],
  prompt_with_reference: [
    'Guide a text prompt with a reference image.',
    '텍스트 프롬프트와 함께 참조할 이미지를 추가하세요.',
    'Guidez une consigne textuelle avec une image de référence.',
  ],
  source_image_with_prompt: [
    'Start from a source image plus a prompt.',
    '소스 이미지와 프롬프트로 시작하세요.',
    'Partez d’une image source et d’une consigne.',
  ],
  existing_asset: [
    'Build from an existing project asset.',
    '기존 프로젝트 에셋에서 만드세요.',
    'Créez à partir d’une ressource existante du projet.',
  ],
  existing_project_context: [
    'Use existing project files as context.',
    '기존 프로젝트 파일을 컨텍스트로 사용하세요.',
    'Utilisez les fichiers existants du projet comme contexte.',
  ],
  manual_start: [
    'Start empty and add inputs manually.',
    '빈 상태로 시작해 입력을 직접 추가하세요.',
    'Commencez sans rien et ajoutez les entrées manuellement.',
  ],
  document: ['Write and structure a document.', '문서를 작성하고 구성하세요.', 'Rédigez et structurez un document.'],
  none: ['No structured input.', '구조화된 입력이 없습니다.', 'Aucune entrée structurée.'],
} as const satisfies TextRows;
