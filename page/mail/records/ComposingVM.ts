import { subscribeBus } from '@/framework/app/bus';
import { rightPane } from '@/framework/leaving/places';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ComposerMode, ComposerProps } from '../composing';
import type { MailMessage } from '../gateway/records';
import { getAgentMailboxContext } from '../mailboxContext';

/** The composer over the list. It keeps its mailbox until it closes, whatever becomes of the context. */
export class ComposingVM extends ProviderListener {
  /** Another number for each composer, so that every one starts afresh. */
  composer?: { number: number; props: ComposerProps };

  #opened = 0;
  readonly #opensAtOnce: boolean;
  #unsubscribe?: () => void;

  constructor(opensAtOnce: boolean) {
    super();
    this.#opensAtOnce = opensAtOnce;
  }

  override didMount(): void {
    this.#unsubscribe = subscribeBus('mail-compose', () => this.request('new'));
    if (this.#opensAtOnce) this.#open('new');
  }

  override didUnMount(): void {
    this.#unsubscribe?.();
  }

  /** A composer that is open already gives way first. */
  readonly request = (mode: ComposerMode, source?: MailMessage): void => {
    rightPane.leave(() => this.#open(mode, source));
  };

  #open(mode: ComposerMode, source?: MailMessage): void {
    const mailbox = getAgentMailboxContext()?.mailbox;
    if (!mailbox) return;
    const number = ++this.#opened;
    const onClose = () => {
      if (this.composer?.number === number) this.#show(undefined);
    };
    const props = { mode, source, mailboxContextId: mailbox.id, mailboxAddress: mailbox.address, onClose };
    this.#show({ number, props });
  }

  #show(composer: ComposingVM['composer']): void {
    this.composer = composer;
    this.notifyListener();
  }
}
