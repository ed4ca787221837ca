import { errorMessage } from '../../../shared/errorMessage';
import type { ExportAnswer, ExportRequest } from './makeSpriteFiles';
import { spriteFiles } from './spriteFiles';

const scope = self as unknown as {
  postMessage(message: ExportAnswer): void;
  addEventListener(type: 'message', listener: (event: MessageEvent<ExportRequest>) => void): void;
};

scope.addEventListener('message', async ({ data: { kind, project, bitmaps } }) => {
  try {
    scope.postMessage({ files: await spriteFiles[kind](project, (id) => bitmaps.get(id)) });
  } catch (error) {
    scope.postMessage({ failure: errorMessage(error) });
  }
});
