// A design document as its parts, so that a request can change one of them, and its Markdown.

export type Block =
  | { kind: 'text'; text: string }
  | { kind: 'list'; items: string[]; numbered?: boolean }
  | { kind: 'table'; columns: string[]; rows: string[][] };

export interface Section {
  /** What the agent finds it by, whatever its heading has become. */
  role?: 'loop' | 'pillars' | 'rules' | 'troubles' | 'table' | 'hour' | 'open';
  heading: string;
  blocks: Block[];
}

export interface Design {
  title: string;
  pitch: string;
  sections: Section[];
}

const inCell = (text: string) => text.replaceAll('|', '\\|');

function blockText(block: Block): string {
  switch (block.kind) {
    case 'text':
      return block.text;
    case 'list':
      return block.items.map((item, index) => `${block.numbered ? `${index + 1}.` : '-'} ${item}`).join('\n');
    case 'table': {
      const line = (cells: string[]) => `| ${cells.map(inCell).join(' | ')} |`;
      return [line(block.columns), line(block.columns.map(() => '---')), ...block.rows.map(line)].join('\n');
    }
  }
}

/** The document's Markdown in pieces that belong together: the head, then each section. */
export function markdownPieces({ title, pitch, sections }: Design): string[] {
  return [
    `# ${title}\n\n> ${pitch}\n`,
    ...sections.map(({ heading, blocks }) => `\n## ${heading}\n\n${blocks.map(blockText).join('\n\n')}\n`),
  ];
}

/** The same document with every text put through a function. */
export function mapTexts(design: Design, change: (text: string) => string): Design {
  const inBlock = (block: Block): Block => {
    switch (block.kind) {
      case 'text':
        return { ...block, text: change(block.text) };
      case 'list':
        return { ...block, items: block.items.map(change) };
      case 'table':
        return { ...block, columns: block.columns.map(change), rows: block.rows.map((row) => row.map(change)) };
    }
  };
  return {
    title: change(design.title),
    pitch: change(design.pitch),
    sections: design.sections.map((section) => ({
      ...section,
      heading: change(section.heading),
      blocks: section.blocks.map(inBlock),
    })),
  };
}
