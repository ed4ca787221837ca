import { Component, type ReactNode } from 'react';
import { useTranslation } from '../../text';
import { FailureState } from '../FailureState';

interface WorkspaceBoundaryProps {
  /** A change of the key resets the failure. */
  scopeKey: string;
  children: ReactNode;
}

interface WorkspaceBoundaryState {
  failed: boolean;
  scopeKey: string;
}

/** A workspace that breaks leaves the project's tabs and all other work alone, and can be opened again. */
export class WorkspaceBoundary extends Component<WorkspaceBoundaryProps, WorkspaceBoundaryState> {
  static getDerivedStateFromError(): Partial<WorkspaceBoundaryState> {
    return { failed: true };
  }

  static getDerivedStateFromProps(
    { scopeKey }: WorkspaceBoundaryProps,
    state: WorkspaceBoundaryState,
  ): Partial<WorkspaceBoundaryState> | null {
    return scopeKey === state.scopeKey ? null : { failed: false, scopeKey };
  }

  override state: WorkspaceBoundaryState = { failed: false, scopeKey: this.props.scopeKey };

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    return <BrokenWorkspace onReopen={() => this.setState({ failed: false })} />;
  }
}

function BrokenWorkspace({ onReopen }: { onReopen(): void }) {
  const { t } = useTranslation();
  return (
    <div className="grid h-full min-h-80 place-items-center p-4">
      <FailureState message={t('workspace.broken')} retryLabel={t('workspace.reopen')} onRetry={onReopen} />
    </div>
  );
}
