/*
 * Draws a button with the current agent mailbox and a flyout that lists all the mailboxes given. A
 * choice leaves through onSelect, and the new selection comes back from the owner as a property;
 * the only state kept here is whether the flyout is open. The button and the options draw a
 * mailbox through the same component, so they look alike.
 */
import { Bot, Check, ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { classNames } from '@/framework/controls/classNames';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { useI18n } from '@/framework/text/I18nProvider';
import type { AgentMailbox } from '../gateway/records';

interface MailboxChooserProps {
  mailboxes: readonly AgentMailbox[];
  /**
   * When it is absent, the button shows a text about loading or unavailability, and no option is
   * ticked.
   */
  selected?: AgentMailbox;
  loading: boolean;
  onSelect(mailbox: AgentMailbox): void;
}

/** Shows the agent mailbox that the user works in, and lists the others. */
export function MailboxChooser({ mailboxes, selected, loading, onSelect }: MailboxChooserProps) {
  const { t } = useI18n();
  // The flyout is a sibling of the button, so it is told through this ref which element it belongs
  // to.
  const trigger = useRef<HTMLButtonElement>(null);
  // The button is disabled while there are no mailboxes, so a click cannot open an empty list.
  const [open, setOpen] = useState(false);
  const label = t('mail.identity.switchLabel');
  const missing = t(loading ? 'mail.identity.loading' : 'mail.identity.unavailable');

  function choose(mailbox: AgentMailbox) {
    // Closes for the mailbox that is already selected too, and that choice is passed on like any
    // other.
    setOpen(false);
    onSelect(mailbox);
  }

  return (
    <>
      <button
        ref={trigger}
        type="button"
        className="vz-mailbox-chooser"
        aria-haspopup="listbox"
        aria-expanded={open}
        disabled={mailboxes.length === 0}
        onClick={() => setOpen(!open)}
      >
        <span className="vz-visually-hidden">{label}</span>
        <MailboxLines mailbox={selected} missing={missing} />
        <ChevronDown size={16} className="vz-mailbox-chooser__chevron" />
      </button>
      <NavFlyout
        open={open}
        onOpenChange={setOpen}
        triggerRef={trigger}
        placement="bottom-start"
        coversPage={false}
        className="vz-mailbox-chooser__list"
        role="listbox"
        ariaLabel={label}
      >
        <div className="vz-menu__title" aria-hidden>
          {label}
        </div>
        {mailboxes.map((mailbox) => (
          <button
            key={mailbox.id}
            type="button"
            role="option"
            aria-selected={mailbox.id === selected?.id}
            className="vz-menu__item vz-mailbox-chooser__option"
            onClick={() => choose(mailbox)}
          >
            <MailboxLines mailbox={mailbox} />
            {mailbox.id === selected?.id && <Check size={16} />}
          </button>
        ))}
      </NavFlyout>
    </>
  );
}

/** The agent's name over its address, or what is known instead of them. */
function MailboxLines({ mailbox, missing = '' }: { mailbox?: AgentMailbox; missing?: string }) {
  const { t } = useI18n();
  // Without a mailbox the substitute text stands alone as the name, since the second line is drawn
  // only for a mailbox.
  const address = mailbox?.address ?? missing;
  // Every state but this one, and an absent one, reads as unconnected.
  const connected = mailbox?.connectState === 'connected';
  const state = t(connected ? 'mail.agentMailboxes.connected' : 'mail.agentMailboxes.unconnected');
  return (
    <>
      <Bot size={16} className="vz-mailbox-chooser__bot" />
      <span className="vz-mailbox-chooser__lines">
        <CutText className="vz-mailbox-chooser__name">{mailbox?.agentName || address}</CutText>{' '}
        {mailbox && (
          <span className="vz-mailbox-chooser__state">
            <span className={classNames('vz-mailbox-chooser__dot', connected && 'is-connected')} />
            <CutText>{`${address} · ${state}`}</CutText>
          </span>
        )}
      </span>
    </>
  );
}
