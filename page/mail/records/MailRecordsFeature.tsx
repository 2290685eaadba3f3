import { MailOpen } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import { afterDialogs } from '@/framework/controls/afterDialogs';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { lateView } from '@/framework/late/lateView';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { ComposerMode, ComposerProps } from '../composing';
import { inferMailboxRole } from '../folderRoles';
import { FLAGGED, hasKeyword } from '../format';
import type { MailMessage } from '../gateway/records';
import { EmptyReader } from '../thread/BackToRecords';
import { MessageDetailFeature } from '../thread/MessageDetailFeature';
import { ComposingVM } from './ComposingVM';
import { MailRecordsView } from './MailRecordsView';
import { WorkspaceVM } from './WorkspaceVM';
import './MailRecordsFeature.css';

interface MailRecordsFeatureProps {
  /** The folder to begin with: by its name, or else by its role. Without either it is the inbox. */
  initialRole?: string;
  initialMailbox?: string;
  /** Begins with a new mail. */
  initialCompose?: boolean;
  /** Takes this page's place where there is no mailbox yet. */
  openManagement(): void;
}

const ComposerFeature = lateView(() => import('../compose/ComposerFeature').then((code) => code.ComposerFeature));

/** A folder's mails, and beside them the one that is selected. A composer covers both. */
export function MailRecordsFeature({
  initialMailbox,
  initialRole = initialMailbox ? undefined : 'inbox',
  initialCompose = false,
  openManagement,
}: MailRecordsFeatureProps) {
  const vm = useViewModel(() => new WorkspaceVM({ role: initialRole, name: initialMailbox }));
  const composing = useViewModel(() => new ComposingVM(initialCompose));
  // What is typed right after "Compose" would otherwise be lost while the code is on its way.
  useEffect(() => ComposerFeature.code.fetchAhead(), []);
  // Where only one of the two has room.
  const [isReading, setReading] = useState(false);
  // A mail that is deleted or sent takes the button along.
  const panes = useFocusRescue();
  return (
    <div className="vz-mail-records">
      <div
        ref={panes}
        tabIndex={-1}
        className={classNames('vz-mail-records__panes', isReading && 'is-reading')}
        inert={!!composing.composer}
      >
        <MailRecordsView vm={vm} openManagement={openManagement} onOpen={() => setReading(true)} />
        <Reader vm={vm} composing={composing} onBack={() => setReading(false)} />
      </div>
      {composing.composer && <Composer key={composing.composer.number} panes={panes} {...composing.composer.props} />}
    </div>
  );
}

/** Gives the focus back to the button that it was opened with, if that is still there. */
function Composer({ panes, ...props }: ComposerProps & { panes: RefObject<HTMLElement | null> }) {
  const [opener] = useState(() => document.activeElement);
  useEffect(
    () => () => {
      afterDialogs(() => {
        if (document.activeElement !== document.body) return;
        const place = opener?.isConnected ? opener : panes.current;
        if (place instanceof HTMLElement) place.focus();
      });
    },
    [opener, panes],
  );
  return <ComposerFeature {...props} />;
}

function Reader({ vm, composing, onBack }: { vm: WorkspaceVM; composing: ComposingVM; onBack(): void }) {
  const { t } = useI18n();
  const { mailbox, selectedMessageId, messages, heading } = vm;
  if (!mailbox || !selectedMessageId) {
    return (
      <EmptyReader onBack={onBack}>
        {/* While it loads, the first mail is about to be selected. */}
        {!vm.loading && (
          <EmptyState
            className="vz-mail-reader-empty"
            icon={<MailOpen />}
            title={t('mail.empty.readerTitle')}
            description={t('mail.empty.readerDescription')}
          />
        )}
      </EmptyReader>
    );
  }
  const summary = messages.find(({ id }) => id === selectedMessageId);
  const remove = () => vm.removeMessage(selectedMessageId);
  function compose(mode: ComposerMode, source: MailMessage) {
    composing.request(mode, source);
    // It may have opened by itself.
    if (mode !== 'edit-draft') void vm.markMessageRead(summary ?? source);
  }
  return (
    <MessageDetailFeature
      key={`${mailbox.id}:${selectedMessageId}`}
      mailboxContextId={mailbox.id}
      mailboxAddress={mailbox.address}
      messageId={selectedMessageId}
      mailboxRole={inferMailboxRole(heading)}
      summary={summary}
      starred={summary && hasKeyword(summary.keywords, FLAGGED)}
      onCompose={compose}
      onDeleted={remove}
      onRestoredFromJunk={remove}
      onBack={onBack}
    />
  );
}
