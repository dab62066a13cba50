import { Component, type ErrorInfo, type ReactNode } from 'react';
import { logger } from '../core/logging/logger';
import { ErrorPanel } from './ErrorPanel';

export interface ErrorBoundaryProps {
  children?: ReactNode;
  /** In place of the panel: an element, or what makes one of the failure. */
  fallback?: ReactNode | ((failure: { error: unknown; reset(): void }) => ReactNode);
  /** A second way out of the panel. */
  onFallbackBack?(): void;
  fallbackBackLabel?: string;
}

interface ErrorBoundaryState {
  hasError: boolean;
  error: unknown;
}

const UNHARMED: ErrorBoundaryState = { hasError: false, error: null };

/** Keeps a failure to draw in one part of the screen, and offers to try again. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state = UNHARMED;

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { hasError: true, error };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    try {
      logger.error('Uncaught error:', error, { componentStack });
    } catch {
      // The panel would go with it.
    }
  }

  reset = (): void => this.setState(UNHARMED);

  override render(): ReactNode {
    const { children, fallback, onFallbackBack, fallbackBackLabel } = this.props;
    const { hasError, error } = this.state;
    if (!hasError) return children;
    if (typeof fallback === 'function') return fallback({ error, reset: this.reset });
    if (fallback !== undefined) return fallback;
    return (
      <ErrorPanel backLabel={fallbackBackLabel} error={error} onBack={onFallbackBack} onRetry={this.reset} />
    );
  }
}
