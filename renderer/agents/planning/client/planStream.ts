/*
 * Turns the stream events of a running turn into calls on a listener: text as it arrives, and the
 * start and growth of documents. The reader remembers under which id each operation's document was
 * announced, so that later pieces of markdown reach the same one. It therefore has to see the
 * events of a turn in their order, through one instance.
 */
import type { PluginStreamEvent } from '../../../core/pluginStreamEvent';
import { asFields, numberOf, textOf } from '../../codeAgent/fields';
import type { PlanDocumentStreamEvent, PlanTurnListener } from '../planningAgent';
import { planText } from './planTexts';

/** Tells what the agent says and writes while a turn runs. */
export class PlanStreamReader {
  /** The documents that are being written, by the place of their operation. */
  private readonly documentIds = new Map<number, string>();

  constructor(private readonly listener: PlanTurnListener) {}

  read({ status, data: value }: PluginStreamEvent): void {
    const data = asFields(value);
    if (status !== 'streaming' || !data) return;
    // Events of type text_delta carry their words in text, all others in chunk. A document event
    // that also has a chunk calls both callbacks, text first.
    const text = data.type === 'text_delta' ? textOf(data, 'text') : textOf(data, 'chunk');
    if (text) this.listener.onText?.(text);
    if (data.type !== 'delta' || data.delta_type !== 'document') return;
    const event = this.documentEvent(data);
    if (event) this.listener.onDocument?.(event);
  }

  private documentEvent(data: Record<string, unknown>): PlanDocumentStreamEvent | null {
    const index = numberOf(data, 'operation_index');
    const known = index === null ? undefined : this.documentIds.get(index);
    // The announced id comes first, then the operation's own, then one made from its index. If
    // operation 0 started with operation_id 'op_a' and document_id 12, its markdown goes to '12',
    // not 'op_a'. With neither index nor operation_id the event is dropped.
    const key = known ?? textOf(data, 'operation_id') ?? (index === null ? null : `operation_${index}`);
    if (!key) return null;
    const name = textOf(data, 'name');
    if (data.document_event === 'markdown_delta') {
      const markdown = textOf(data, 'markdown_delta');
      // A piece without markdown gives null, so the listener hears nothing of it.
      return (markdown && { type: 'markdown_delta', id: key, markdown, ...(name && { name }) }) || null;
    }
    if (data.document_event !== 'operation_started') return null;
    const documentId = numberOf(data, 'document_id');
    // The version being written is one above its base: a base of 3 is announced as 4.
    const baseVersion = numberOf(data, 'base_version');
    // A missing, zero or negative number means that no stored document is meant; the key then
    // serves as id.
    const isNewDocument = documentId === null || documentId <= 0;
    const id = isNewDocument ? key : String(documentId);
    if (index !== null) this.documentIds.set(index, id);
    return {
      type: 'started',
      id,
      name: name ?? planText('새 게임 기획 문서'),
      ...(baseVersion !== null && { version: baseVersion + 1 }),
      isNewDocument,
    };
  }
}
