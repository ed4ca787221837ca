import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { waitForRenderer } from './checkedPage';
import { demand, type SelfCheck } from './selfCheck';

export interface SpriteSmokeResult {
  paintedPixelsExported: true;
  metadataWritten: true;
}

const EXPORT_MS = 15_000;

/** One dab of the brush, found again in the exported sheet. The sprite editor is open. */
export async function runSpriteSmoke({ page }: SelfCheck, projectFolder: string): Promise<SpriteSmokeResult> {
  const { window } = page;
  await page.ask('click', '.menu__trigger', 'File');
  await waitForRenderer(page, () => page.ask('has', '.menu__list'), 'Sprite File menu missing');
  await page.ask('click', '.menu__item', 'New blank 64×64');
  const isBlank = async () => (await page.ask('valuesOf', '.editor input')).includes('Untitled sprite');
  await waitForRenderer(page, isBlank, 'Blank sprite missing');

  await page.ask('painted');
  const centre = await page.ask('centreOf', '.canvas-stage__surface');
  await window.devtools('Emulation.setFocusEmulationEnabled', { enabled: true });
  for (const type of ['mousePressed', 'mouseReleased']) {
    await window.devtools('Input.dispatchMouseEvent', { type, ...centre, button: 'left', clickCount: 1 });
  }

  await page.ask('click', '.rightpanel__tab', 'Export');
  const exportSheet = ['.editor button', 'Sprite sheet (.png + .json)'] as const;
  await waitForRenderer(page, () => page.ask('has', ...exportSheet), 'Sprite export unavailable');
  await page.ask('click', ...exportSheet);
  const sheet = await findSheet(projectFolder);
  demand(sheet, 'Sprite export did not reach the project directory.');
  const painted = await page.ask('countVisiblePixels', (await readFile(sheet)).toString('base64'));
  demand(painted > 0, 'Exported sprite has no painted pixels.');
  JSON.parse(await readFile(metadataOf(sheet), 'utf8'));
  return { paintedPixelsExported: true, metadataWritten: true };
}

const metadataOf = (sheet: string) => sheet.replace(/png$/, 'json');

/** Waits for its description as well, which is written after it. */
async function findSheet(folder: string): Promise<string | undefined> {
  let sheet: string | undefined;
  for (const end = Date.now() + EXPORT_MS; Date.now() < end; await pause(100)) {
    const name = (await readdir(folder, { recursive: true })).find((path) => path.endsWith('_sheet.png'));
    sheet = name === undefined ? undefined : join(folder, name);
    if (sheet && existsSync(metadataOf(sheet))) break;
  }
  return sheet;
}
