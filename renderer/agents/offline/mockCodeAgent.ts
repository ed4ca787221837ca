import { safeFileName } from '../../projects/model/files/fileNames';
import { nowIso } from '../../projects/model/recordValues';
import type { CodeAgent, CodeTurn, CodeTurnResult } from '../codeAgent/codeAgent';
import type { ChatEdit, ChatMessage } from '../sessions/chatMessage';
import type { ChatSession } from '../sessions/chatSession';
import { MOCK_AGENT_DELAY_MS, mockMessageId, pause } from './mockReply';

const CONTEXT_NOTE_MS = 450;
const DOWNLOAD_MS = 600;

const MOCK_CODE_AGENT_MODELS = [
  { id: 'quorvel-code-v1', label: 'QUORVEL Code v1' },
  { id: 'quorvel-code-fast', label: 'QUORVEL Code Fast' },
];

const SCAFFOLD_FOLDERS = new Map([
  ['cs', 'Assets/Scripts'],
  ['gd', 'scripts'],
]);

const says = (text: string, id = mockMessageId('cc')): ChatMessage => ({ id, role: 'assistant', kind: 'text', text });
const changed = (edits: ChatEdit[], id = mockMessageId('cc')): ChatMessage => ({
  id,
  role: 'assistant',
  kind: 'edits',
  text: 'Changes applied:',
  edits,
});

/** Answers in the code chat while the service is out of reach: with a first file, and then with encouragement. */
export class MockCodeAgent implements CodeAgent {
  getModelOptions() {
    return MOCK_CODE_AGENT_MODELS;
  }

  createSession(_engineName: string, newId: () => string): ChatSession {
    return { id: newId(), title: 'New chat', createdAt: nowIso(), messages: [] };
  }

  async processTurn({ userText, lang, isFirstTurn }: CodeTurn): Promise<CodeTurnResult> {
    await pause(MOCK_AGENT_DELAY_MS);
    const { engineName, language, ext } = lang;
    if (!isFirstTurn) {
      const text =
        'Done. Ask me to extend it, wire it to an asset from the browser, or write it into a specific folder.';
      return { messages: [says(text)] };
    }
    // A prompt can be anything; what it becomes is one file.
    const fileName = safeFileName(`${userText.replace(/\s/g, '')}.${ext}`);
    const path = `${SCAFFOLD_FOLDERS.get(ext) ?? 'src'}/${fileName}`;
    return {
      messages: [
        says(`Good call. I scaffolded "${userText}" for ${engineName} and wrote it into your project.`),
        changed([{ fileId: mockMessageId('cc'), path, action: 'created' }]),
      ],
      scaffold: { fileName, content: scaffoldSource(userText, engineName, language) },
    };
  }

  async processContextNote({ sessionId }: { sessionId: string }): Promise<ChatMessage[]> {
    await pause(CONTEXT_NOTE_MS);
    return [says("Got it — I've added that to the working context for this request.", `cc_ctx_${sessionId}`)];
  }

  async processDownloadAck({
    sessionId,
    targetDir,
    edits,
  }: Parameters<CodeAgent['processDownloadAck']>[0]): Promise<ChatMessage[]> {
    await pause(DOWNLOAD_MS);
    const assets = edits.length === 1 ? 'asset' : 'assets';
    return [
      says(`Downloaded ${edits.length} ${assets} into ${targetDir}.`, `cc_dl_${sessionId}_1`),
      changed(edits, `cc_dl_${sessionId}_2`),
    ];
  }
}

/** Each line of the prompt stays a comment. */
function scaffoldSource(userText: string, engineName: string, language: string): string {
  return [
    `// ${userText.replace(/\s+/g, ' ')} (${engineName} / ${language})`,
    '// Written into your project by the QUORVEL code agent (reference build).',
    '',
    '// ...implementation would be streamed here...',
    '',
  ].join('\n');
}
