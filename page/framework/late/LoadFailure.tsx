import { EmptyState } from '../controls/EmptyState';
import { Skeleton } from '../controls/Skeleton';
import { VZButton } from '../controls/VZButton';
import { reachPage, replaceWithShellDocument } from '../desktop/shellDocument';
import { detectLocale } from '../text/localeChoice';
import './LoadFailure.css';

// Not in a dictionary, since that may be the very download that is on its way or has failed.
const TEXTS = {
  'zh-CN': {
    loading: '加载中…',
    title: '加载失败',
    hint: '请重试，或重新加载页面。',
    retry: '重试',
    reload: '重新加载页面',
  },
  'en-US': {
    loading: 'Loading…',
    title: 'This could not be loaded',
    hint: 'Try again, or reload the page.',
    retry: 'Retry',
    reload: 'Reload',
  },
};

/** After a new release the file is gone for good, and only a new page can help. */
const FAILURES_BEFORE_RELOAD = 3;

interface Props {
  onRetry(): void;
  failures: number;
}

export function LoadFailure({ onRetry, failures }: Props) {
  const texts = TEXTS[detectLocale()];
  const offersReload = failures >= FAILURES_BEFORE_RELOAD;
  const reload = () => void reachPage().then(replaceWithShellDocument, onRetry);
  return (
    <EmptyState
      error
      className="vz-load-failure"
      title={texts.title}
      description={offersReload && texts.hint}
      action={
        <>
          <VZButton onClick={onRetry}>{texts.retry}</VZButton>
          {offersReload && <VZButton onClick={reload}>{texts.reload}</VZButton>}
        </>
      }
    />
  );
}

/** The place of something whose code is on its way. */
export function Loading() {
  return <Skeleton label={TEXTS[detectLocale()].loading} face={0} />;
}
