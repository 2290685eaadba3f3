/*
 * Draws the loading, error and empty states of a preview. Loading is a bare status line with a
 * spinner and uses nothing but the message; the other two share EmptyState, with whatever icon,
 * description and buttons they are given.
 */
import { File } from 'lucide-react';
import type { ReactNode } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import './states.css';

/**
 * The keys are also the allowed types, so a new state needs its default text here.
 */
const TEXTS = {
  loading: 'base.filePreview.loading',
  error: 'base.filePreview.loadFailed',
  empty: 'base.filePreview.empty',
} as const;

interface RendererStateProps {
  type: keyof typeof TEXTS;
  message?: string;
  description?: ReactNode;
  icon?: ReactNode;
  onRetry?(): void;
  /** Further buttons. */
  children?: ReactNode;
}

/** Stands in a renderer's place while it has nothing to draw. While loading it lies over whatever is there. */
export function RendererState({ type, message, description, icon, onRetry, children }: RendererStateProps) {
  const { t } = useI18n();
  // An empty message counts as none and gives way to the default.
  const title = message || t(TEXTS[type]);
  if (type === 'loading') {
    return (
      <div className="vz-renderer-state vz-renderer-state--loading" role="status">
        <Spinner />
        {title}
      </div>
    );
  }
  // Without a handler there is no retry button, and without children either EmptyState gets no
  // action.
  const retry = onRetry && <VZButton onClick={onRetry}>{t('base.filePreview.retry')}</VZButton>;
  return (
    <EmptyState
      className="vz-renderer-state"
      error={type === 'error'}
      icon={icon ?? (type === 'empty' ? <File /> : undefined)}
      title={title}
      description={description}
      action={
        (retry || children) && (
          <>
            {retry}
            {children}
          </>
        )
      }
    />
  );
}
