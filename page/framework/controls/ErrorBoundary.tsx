import { Component, type ErrorInfo, type ReactNode } from 'react';
import { useI18n } from '../text/I18nProvider';
import { EmptyState } from './EmptyState';
import { VZButton } from './VZButton';

interface ErrorBoundaryProps {
  /** Names the part of the page in the fallback's title. */
  moduleName?: string;
  fallback?: ReactNode;
  /** Another value ends a failure. Unlike a new key it leaves sound children as they are. */
  resetKey?: unknown;
  onError?: (error: unknown, info: ErrorInfo) => void;
  children?: ReactNode;
}

interface ErrorBoundaryState {
  hasError: boolean;
  error?: unknown;
}

/** Keeps an error thrown while drawing inside one part of the page. React offers this to classes only. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false };

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { hasError: true, error };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo): void {
    console.error('ErrorBoundary caught an error:', error, info);
    this.props.onError?.(error, info);
  }

  override componentDidUpdate(before: ErrorBoundaryProps, { hasError }: ErrorBoundaryState): void {
    if (hasError && before.resetKey !== this.props.resetKey) this.#retry();
  }

  readonly #retry = () => this.setState({ hasError: false, error: undefined });

  override render(): ReactNode {
    const { children, fallback, moduleName } = this.props;
    if (!this.state.hasError) return children;
    if (fallback !== undefined) return fallback;
    return <ErrorFallback error={this.state.error} moduleName={moduleName} onRetry={this.#retry} />;
  }
}

function ErrorFallback({ error, moduleName, onRetry }: { error: unknown; moduleName?: string; onRetry?: () => void }) {
  const { t } = useI18n();
  return (
    <EmptyState
      error
      className="vz-error-boundary"
      title={t('base.errorBoundary.title', { values: { module: moduleName || t('base.errorBoundary.module') } })}
      description={(error instanceof Error && error.message) || t('base.errorBoundary.unknownError')}
      action={onRetry && <VZButton onClick={onRetry}>{t('base.filePreview.retry')}</VZButton>}
    />
  );
}
