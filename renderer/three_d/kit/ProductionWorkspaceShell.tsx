// The frame of every 3D workspace: what can be done at the left, the model in the rest.
import './kit.css';
import type { CSSProperties, ReactNode } from 'react';
import { useIsPresentation } from '../../plugins/workspaces/presentation';
import { lazyWorkspace } from '../../ui';
import type { Viewport3DProps } from '../viewport/Viewport3D';

/** The engine is large, and some workspaces often have no model to show. */
const ProductionViewport = lazyWorkspace(async () => (await import('../viewport/Viewport3D')).Viewport3D);

interface ProductionWorkspaceShellProps {
  /** Only where no project's screen hosts the workspace. */
  workspaceBar?: ReactNode;
  /** Above the columns, wherever the workspace stands. */
  notice?: ReactNode;
  /** The panel, and the rail that chooses it. */
  left: ReactNode;
  /** In place of the view of the one model. */
  viewport?: ReactNode;
  model?: Viewport3DProps['model'];
  modelUrl?: string;
  viewportLabel?: string;
  right?: ReactNode;
  initialRightWidth?: number;
}

export function ProductionWorkspaceShell({
  workspaceBar,
  notice,
  left,
  viewport,
  model,
  modelUrl,
  viewportLabel,
  right,
  initialRightWidth = 340,
}: ProductionWorkspaceShellProps) {
  const isPresentation = useIsPresentation();
  return (
    <div className="production-shell">
      {!isPresentation && workspaceBar}
      {notice}
      <div className="production">
        <div className="production__left">{left}</div>
        <div className="production__view">
          {viewport ?? <ProductionViewport model={model} modelUrl={modelUrl} label={viewportLabel} fill />}
        </div>
        {right && (
          <div className="production__right" style={{ '--right-width': `${initialRightWidth}px` } as CSSProperties}>
            {right}
          </div>
        )}
      </div>
    </div>
  );
}
