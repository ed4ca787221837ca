import { Film } from 'lucide-react';
import { useRef } from 'react';
import { useUiText } from '../../text';
import { Button, EmptyState } from '../../ui';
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
    <>
      <EmptyState
        layout="stage"
        icon={<Film />}
        title={text('No sprite loaded')}
        description={
          <span className="canvas-stage__hint">
            {text(
              SpriteEditorHostOptions.embedded
                ? 'Drop an APNG anywhere in this window, or use File → Import animation.'
                : 'Drop an APNG anywhere in this window, or use File → Import animation. File → Open demo sprite loads a sample with intentional defects for trying the QA and alignment tools.',
            )}
          </span>
        }
        action={
          <>
            <Button size="sm" className={wraps} onClick={() => animationFile.current?.click()}>
              {text('Import animation…')}
            </Button>
            <Button size="sm" variant="subtle" className={wraps} onClick={() => void openBlankSprite(64)}>
              {text('New blank 64×64')}
            </Button>
          </>
        }
      />
      <AnimationPicker input={animationFile} />
    </>
  );
}
