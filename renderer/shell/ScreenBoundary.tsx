import { Component, type ReactNode } from 'react';
import type { AppRoute } from '../core/appRoute';
import { useTranslation } from '../text';
import { FailureState, failureText } from '../ui';

interface ScreenBoundaryProps {
  route: AppRoute;
  children: ReactNode;
}

interface ScreenBoundaryState {
  failure: { error: unknown } | null;
}

/** A screen that breaks leaves the frame and the way to the other screens. */
export class ScreenBoundary extends Component<ScreenBoundaryProps, ScreenBoundaryState> {
  static getDerivedStateFromError(error: unknown): ScreenBoundaryState {
    return { failure: { error } };
  }

  override state: ScreenBoundaryState = { failure: null };

  override componentDidUpdate(previous: ScreenBoundaryProps): void {
    if (this.state.failure && previous.route !== this.props.route) this.setState({ failure: null });
  }

  override render(): ReactNode {
    const { failure } = this.state;
    return failure ? <ScreenFailure error={failure.error} /> : this.props.children;
  }
}

function ScreenFailure({ error }: { error: unknown }) {
  const { t } = useTranslation();
  return (
    <FailureState
      message={failureText(error)}
      retryLabel={t('projects.retry')}
      // A screen whose code could not be loaded stays broken for as long as the page lives.
      onRetry={() => window.location.reload()}
    />
  );
}
