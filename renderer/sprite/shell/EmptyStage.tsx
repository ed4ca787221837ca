import { Film } from 'lucide-react';
import { useRef } from 'react';
import { useUiText } from '../../text';
import { Button } from '../../ui';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { AnimationPicker } from './FilePicker';
import { openBlankSprite } from './openSprite';

/** On a narrow stage. */
const wraps = 'h-auto max-w-full min-h-8 py-1 whitespace-normal';

/** Before an animation is open: what to begin with. */
export function EmptyStage() {
  const text = useUiText();
  const animationFile = useRef<HTMLInputElement>(null);
  return (
    <div className="canvas-stage__empty">
      <span className="quorvel-icon-tile">
        <Film aria-hidden />
      </span>
      <h2 className="text-h3 text-ink">{text('No sprite loaded')}</h2>
      <p>
        {text(
          SpriteEditorHostOptions.embedded
            ? 'Drop an APNG anywhere in this window, or use File → Import animation.'
            : 'Drop an APNG anywhere in this window, or use File → Import animation. File → Open demo sprite loads a sample with intentional defects for trying the QA and alignment tools.',
        )}
      </p>
      <div className="mt-2 flex flex-wrap justify-center gap-2">
        <Button size="sm" className={wraps} onClick={() => animationFile.current?.click()}>
          {text('Import animation…')}
        </Button>
        <Button size="sm" variant="subtle" className={wraps} onClick={() => void openBlankSprite(64)}>
          {text('New blank 64×64')}
        </Button>
      </div>
      <AnimationPicker input={animationFile} />
    </div>
  );
}
