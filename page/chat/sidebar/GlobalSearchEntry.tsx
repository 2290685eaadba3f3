import { Search } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { VZModal } from '@/framework/controls/VZModal';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { useI18n } from '@/framework/text/I18nProvider';
import { openDocHit, openDriveFileHit } from '@/search/links/openHit';
import { handleGlobalSearchClick } from './globalSearchHit';
import './GlobalSearchEntry.css';

interface Props {
  open: boolean;
  onOpenChange(open: boolean): void;
}

/** Looks like a field, and opens the search of everything in a dialog. */
export function GlobalSearchEntry({ open, onOpenChange }: Props) {
  const { t } = useI18n();
  const name = t('base.chatPage.searchModuleName');
  const close = () => onOpenChange(false);
  return (
    <>
      <button
        type="button"
        className="vz-chat-sidebar__search"
        data-testid="chat-global-search-entry"
        aria-haspopup="dialog"
        onClick={() => onOpenChange(true)}
      >
        <Search size={16} aria-hidden />
        {name}
      </button>
      <VZModal visible={open} size="full" className="vz-chat-search-dialog" ariaLabel={name} onCancel={close}>
        <ErrorBoundary moduleName={name}>
          <GlobalSearch close={close} />
        </ErrorBoundary>
      </VZModal>
    </>
  );
}

function GlobalSearch({ close }: { close(): void }) {
  // Only the hit chosen last opens, and none once the search has closed.
  const [choices] = useState(() => new LatestAnswer());
  useEffect(() => () => choices.drop(), [choices]);

  return ZERuv.endpoints.globalSearch({
    onClick: (...hit) => void handleGlobalSearchClick(hit, close, choices.begin()),
    onOpenDoc: (hit) => void openDocHit(hit),
    onOpenDriveHit: (hit) => void openDriveFileHit(hit),
    hideModal: close,
  });
}
