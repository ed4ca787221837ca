// Says in a sentence what a function does, as far as it can be read from its lines.
import type { Language } from '../../language';
import { fillText } from '../fillText';
import { codeWords } from './codeWords';
import { inCode } from './codeWork';
import { type Deeds, deedsIn } from './source';

const engineCalls: [RegExp, 'ready' | 'frame' | 'physics' | 'input' | 'draw'][] = [
  [/^(_ready|_Ready|Start|Awake|_enter_tree)$/, 'ready'],
  [/^(_process|_Process|Update|LateUpdate)$/, 'frame'],
  [/^(_physics_process|_PhysicsProcess|FixedUpdate)$/, 'physics'],
  [/^(_input|_unhandled_input|_Input|_UnhandledInput)$/, 'input'],
  [/^(_draw|_Draw)$/, 'draw'],
];

export function describeLines(lines: string[], language: Language, name = ''): string {
  const { deeds: words, known } = codeWords[language];
  const deeds = deedsIn(lines);
  const said = (Object.keys(deeds) as (keyof Deeds)[])
    .filter((deed) => deeds[deed].length > 0)
    .map((deed) => fillText(words[deed], { names: inCode(deeds[deed], language) }));
  const call = engineCalls.find(([pattern]) => pattern.test(name))?.[1];
  if (call) said.unshift(known[call]);
  return said.join(', ') || words.nothing;
}
