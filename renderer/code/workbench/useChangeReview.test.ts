import { act, renderHook } from '@testing-library/react';
import { expect, it, onTestFinished } from 'vitest';
import type { ChatMessage } from '../../agents/sessions/chatMessage';
import { setCurrentLanguage } from '../../text';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { memoryUnsavedWork } from '../../withoutHost/memoryUnsavedWork';
import { GivenTexts } from '../patches/givenTexts';
import { useChangeReview } from './useChangeReview';

it('says in the user’s language why a change can’t be compared', async () => {
  setCurrentLanguage('ko');
  onTestFinished(() => setCurrentLanguage('en'));
  const fs = new MemoryExplorerFileSystem('/game');
  await fs.writeFile('/game/a.gd', 'of git\n');
  const unifiedDiff = '--- a/a.gd\n+++ b/a.gd\n@@ -1,1 +1,1 @@\n-old\n+new\n';
  const changes = [{ path: 'a.gd', operation: 'modify', reason: '', unifiedDiff }];
  const patch = { baseGraphVersion: 0, validation: [], changes };
  const asked = { role: 'assistant', kind: 'patchApproval', text: '', patchSequence: 1 } as const;
  const message: ChatMessage = { ...asked, id: 'm', patch, changes };
  const given = new GivenTexts(memoryUnsavedWork(), { projectId: 'p', editor: 'agent' });
  const folder = { rootPath: '/game', fs, texts: { find: () => undefined }, given };
  const { result } = renderHook(() => useChangeReview(folder));
  await act(() => result.current.compare([message], 'm', 0));
  expect(result.current.review?.error).toBe('a.gd의 내용이 바뀌어 이 변경 사항이 맞지 않습니다.');
});
