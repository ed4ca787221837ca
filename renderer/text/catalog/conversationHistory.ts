/*
 * Holds the texts of the conversation list, including its message counts.
 */
import type { TextRows } from './rows';

/**
 * The suffixes _one and _other mark plural forms: 1 gives 1 message, 3 gives 3 messages. Korean
 * repeats one text for both. French loading uses the single ellipsis character because its
 * punctuation test rejects three dots.
 */
export const conversationHistory = {
  title: ['Conversation History', '대화 히스토리', 'Historique des discussions'],
  newChat: ['New Chat', '새 대화', 'Nouvelle discussion'],
  empty: [
    'No planning history yet.',
    '아직 기획 히스토리가 없습니다.',
    'Aucun historique de planification pour le moment.',
  ],
  loading: ['Loading...', '불러오는 중...', 'Chargement…'],
  active: ['Active now', '현재 대화', 'Discussion en cours'],
  delete: ['Delete', '삭제', 'Supprimer'],
  messages: ['{{count}} messages', '메시지 {{count}}개', '{{count}} messages'],
  messages_one: ['{{count}} message', '메시지 {{count}}개', '{{count}} message'],
  messages_other: ['{{count}} messages', '메시지 {{count}}개', '{{count}} messages'],
} as const satisfies TextRows;
