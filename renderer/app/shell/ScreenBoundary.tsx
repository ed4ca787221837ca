/*
 * Shows a failure in place of the screen that threw, and ties it to the route that was open then.
 * A change of route brings the children back without a reset, while the retry button clears the
 * failure and renders the same screen again.
 */
import { Component, type ReactNode } from 'react';
import { useTranslation } from '../../text';
import type { AppRoute } from '../core/appRoute';
import { Button, ContentState } from '../ui';

interface ScreenBoundaryProps {
  route: AppRoute;
  children: ReactNode;
}

interface ScreenBoundaryState {
  failure: { error: unknown; route: AppRoute } | null;
}

/** A screen that breaks leaves the frame and the way to the other screens. */
export class ScreenBoundary extends Component<ScreenBoundaryProps, ScreenBoundaryState> {
  override state: ScreenBoundaryState = { failure: null };

  override componentDidCatch(error: unknown): void {
    this.setState({ failure: { error, route: this.props.route } });
  }

  override render(): ReactNode {
    const { failure } = this.state;
    // Routes are compared by identity. Without a failure the left side is undefined, so the
    // children are shown.
    if (failure?.route !== this.props.route) return this.props.children;
    return <ScreenFailure error={failure.error} onRetry={() => this.setState({ failure: null })} />;
  }
}

function ScreenFailure({ error, onRetry }: { error: unknown; onRetry(): void }) {
  const { t } = useTranslation();
  return (
    <ContentState
      state="error"
      message={error instanceof Error ? error.message : String(error)}
      action={<Button onClick={onRetry}>{t('projects.retry')}</Button>}
    />
  );
}
