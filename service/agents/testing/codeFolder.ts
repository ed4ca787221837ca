// Plays the client's side of a turn on code: describes a folder, delivers what the agent asks for, and applies patches as
// strictly as the application does.

import type { StreamReader } from '../../streamReader';
import type { TestClient } from '../../testClient';
import type { AgentEvent } from './agentEvent';

type Item = NonNullable<AgentEvent['data']['item']>;

/**
 * `files` maps paths to contents and is the folder itself: `apply` writes patched text back into
 * the object that the caller passed in, so later requests and deliveries show the changed files.
 */
export class CodeFolder {
  constructor(readonly files: Record<string, string>) {}

  /**
   * `more` is spread last, so it replaces whole top-level keys: a `context` given there takes the
   * place of the entire one built here.
   */
  startRequest(text: string, more: Record<string, unknown> = {}, content: unknown[] = []) {
    // Matches declarations at the very start of a line, so indented ones are passed over. `func
    // jump():` yields the name `jump`; the kind is `function` even for a `var`.
    const symbols = (path: string) =>
      [...this.files[path]!.matchAll(/^(?:func|class_name|signal|var)\s+(\w+)/gm)].map(([, name]) => ({
        name,
        kind: 'function',
      }));
    const nodes = Object.keys(this.files).map((path) => ({
      id: path,
      path,
      kind: 'file',
      language: null,
      symbols: symbols(path),
    }));
    return {
      action: 'start',
      requestId: 'req-agent-1',
      localProjectId: 'project_1',
      sessionId: 'session_1',
      model: 'forge-code-2',
      reasoningEffort: 'medium',
      mode: 'agent',
      contextManifest: {
        userProfile: { revision: 0 },
        codeGraph: { graphVersion: 7, truncated: false },
        summary: { revision: 0 },
        recentMessages: {},
      },
      context: {
        userProfile: {},
        codeGraph: {
          graphVersion: 7,
          truncated: false,
          file_index: Object.keys(this.files),
          graph: {
            meta: {
              generator: 'quorvel-desktop-unified',
              version: 2,
              truncated: false,
              languages: [],
              analyzed_file_count: nodes.length,
            },
            node_count: nodes.length,
            nodes,
            links: [],
            external_dependencies: [],
          },
        },
        summary: {},
        recentMessages: [],
      },
      userInput: { messageId: 'message_1', content: [{ type: 'text', text }, ...content] },
      ...more,
    };
  }

  /** Answers the agent's questions for files until it has none left; returns the answer. */
  async finish(client: TestClient, stream: StreamReader<AgentEvent>): Promise<Item> {
    for (;;) {
      // Passes over events that carry neither an item nor a failure. A failure without an item
      // throws below, so the test ends with the agent's own message instead of a timeout.
      const { taskId = '', data } = await stream.next(
        (event) => event.data.item !== undefined || event.type === 'failed',
      );
      if (!data.item) throw new Error(data.message);
      if (data.item.responseType !== 'code_request') return data.item;
      await this.deliver(client, taskId, data.item);
    }
  }

  /**
   * Answers all queries of a request with one `continue`. A path that the folder lacks counts as
   * empty text: a text query finds nothing, but a `file` delivery still uploads an empty file.
   */
  private async deliver(client: TestClient, taskId: string, { interactionId, data }: Item): Promise<void> {
    const results = [];
    for (const { queryId, path, query, delivery } of data.queries) {
      const content = this.files[path] ?? '';
      const matches = [];
      if (delivery === 'file') {
        const form = new FormData();
        for (const [name, value] of Object.entries({
          localProjectId: 'project_1',
          uploadType: 'code_delivery',
          taskId,
          interactionId,
          queryId,
          path,
        }))
          form.append(name, value);
        form.append('file', new File([content], path.split('/').at(-1)!, { type: 'text/plain' }));
        // The upload has to come before the `continue`, whose result names the file by the id from
        // this reply.
        const { attachmentId } = await client.json<{ attachmentId: string }>('POST', '/agent/files', form);
        matches.push({ type: 'file', path, sizeBytes: content.length, attachmentId });
      } else if (query && content.includes(query)) {
        matches.push({ type: 'excerpt', path, startLine: 1, endLine: 1, content: query });
      }
      results.push({ queryId, matches, totalMatches: matches.length });
    }
    const input = { type: 'code_data', results };
    await client.json('POST', '/agent', {
      action: 'continue',
      requestId: 'req-continue-1',
      taskId,
      interactionId,
      input,
    });
  }

  /** Context and removed lines have to stand exactly where the header says; anything else throws. */
  apply({ data }: Item): void {
    for (const { path, operation, unifiedDiff } of data.patch!.changes) {
      // Throws both for creating a path that exists and for changing one that doesn't.
      if ((operation === 'create') === path in this.files) throw new Error(`${path} can't be ${operation}d.`);
      const [oldHeader, newHeader, ...body] = unifiedDiff.replace(/\n$/, '').split('\n');
      if (oldHeader !== (operation === 'create' ? '--- /dev/null' : `--- a/${path}`) || newHeader !== `+++ b/${path}`) {
        throw new Error(`The headers don't fit ${path}.`);
      }
      const old = (this.files[path] ?? '').replaceAll('\r\n', '\n').replace(/\n$/, '').split('\n');
      // Splitting empty text still gives one empty line, which a new file doesn't have.
      if (operation === 'create') old.pop();
      const changed: string[] = [];
      let next = 0;
      let left = { old: 0, new: 0 };
      // The added header is a sentinel: it makes the count check run for the last hunk too, and
      // its start of 0 copies nothing.
      for (const line of [...body, '@@ -0,0 +0,0 @@']) {
        const hunk = /^@@ -(\d+),(\d+) \+(\d+),(\d+) @@$/.exec(line);
        if (hunk) {
          if (left.old !== 0 || left.new !== 0) throw new Error(`A hunk of ${path} has other lines than it says.`);
          const [, start, count, , added] = hunk.map(Number);
          left = { old: count!, new: added! };
          while (next < start! - 1) changed.push(old[next++]!);
          continue;
        }
        const [mark, text] = [line[0], line.slice(1)];
        if (mark !== ' ' && mark !== '-' && mark !== '+') throw new Error(`"${line}" is no line of a hunk.`);
        if (mark !== '+') {
          if (old[next] !== text) throw new Error(`${path}:${next + 1} is "${old[next]}", not "${text}".`);
          next += 1;
          left.old -= 1;
        }
        if (mark !== '-') {
          changed.push(text);
          left.new -= 1;
        }
      }
      // Keeps the lines after the last hunk. The final newline follows the diff, not the old file.
      // Files are written one at a time, so an error in a later change leaves earlier ones
      // applied.
      this.files[path] = [...changed, ...old.slice(next)].join('\n') + (unifiedDiff.endsWith('\n') ? '\n' : '');
    }
  }
}
