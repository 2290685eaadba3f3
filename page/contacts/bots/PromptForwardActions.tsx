/*
 * Lets the user edit a prompt, copy it, or send it to a bot chosen from a list.
 * `PromptForwardActions` owns the draft and passes its current text both to `CopyButton` and to
 * `Target`, so that what is copied or sent is what is seen. `Target` keeps the bots, the choice
 * and the sending in a `PromptForwardVM`, and reports an edited text that hasn't been sent as
 * unfinished work.
 */
import { Check, Copy, Pencil, Send } from 'lucide-react';
import { type ReactNode, useEffect, useId, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { CutText } from '@/framework/controls/CutText';
import { beginDeed } from '@/framework/controls/deed';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { PromptForwardVM } from './PromptForwardVM';
import '@/framework/controls/choices.css';
import './PromptForward.css';

const COPIED_MS = 2000;

const SEND_LABELS = {
  install: 'base.promptForward.forwardToBot',
  publish: 'base.promptForward.forwardToBotPublish',
  update: 'base.promptForward.forwardToBotUpdate',
} as const;

export interface PromptForwardActionsProps {
  prompt: string;
  /** The current space when not given. */
  spaceId?: string;
  kind?: keyof typeof SEND_LABELS;
  disabled?: boolean;
  prerequisiteHint?: ReactNode;
  copyTrackEvent?: string;
  onForwarded?(botUid: string): void;
}

export function PromptForwardActions({ prompt, disabled, copyTrackEvent, ...target }: PromptForwardActionsProps) {
  const { t } = useI18n();
  // Remembers the prompt from which the text started, so that a new one can be told from an edit.
  const [draft, setDraft] = useState({ prompt, text: prompt, editing: false });
  // Setting state while rendering makes React render again at once, before the old text is shown.
  // If "A" was edited to "A!" and the prompt becomes "B", the edit is dropped and the text is "B".
  // Without the condition this would loop.
  if (draft.prompt !== prompt) setDraft({ prompt, text: prompt, editing: false });
  const { text, editing } = draft;
  // Emptying the text disables copying and sending, but the edit button still works while editing,
  // so the user can finish.
  const usable = text !== '' && !disabled;

  return (
    <div className="vz-prompt-forward">
      <div className="vz-prompt-forward__column">
        <div className="vz-prompt-forward__preview">
          {editing ? (
            <textarea
              // biome-ignore lint/a11y/noAutofocus: it appears because the user asked to edit
              autoFocus
              aria-label={t('base.promptForward.editPrompt')}
              value={text}
              onChange={(event) => setDraft({ ...draft, text: event.target.value })}
            />
          ) : (
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to scroll it
            <pre tabIndex={0}>{text}</pre>
          )}
          <CopyButton text={text} disabled={!usable} trackEvent={copyTrackEvent} />
        </div>
        <VZButton
          className="vz-prompt-forward__edit"
          icon={<Pencil />}
          disabled={!prompt && !editing}
          onClick={() => setDraft({ ...draft, editing: !editing })}
        >
          {t(editing ? 'base.promptForward.doneEdit' : 'base.promptForward.editPrompt')}
        </VZButton>
      </div>
      <Target key={target.spaceId} {...target} prompt={text} isEdited={text !== prompt} disabled={!usable} />
    </div>
  );
}

function CopyButton({ text, disabled, trackEvent }: { text: string; disabled: boolean; trackEvent?: string }) {
  const { t } = useI18n();
  // Counts the copies, so that each starts the tick's time anew.
  const [copies, setCopies] = useState(0);
  // A second copy at 1,500 ms clears the first timer and starts another, so the tick goes at 3,500
  // ms and not at 2,000. The same cleanup stops the timer on unmounting.
  useEffect(() => {
    if (copies === 0) return;
    const timer = setTimeout(() => setCopies(0), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copies]);

  async function copy() {
    const complain = beginDeed('base.promptForward.copyFailed');
    // A failed copy ends here, so it shows no tick and isn't tracked.
    if (!(await copyToClipboard(text))) return complain();
    // The updater form counts from the latest state, since `copies` may have changed while the
    // clipboard was awaited.
    setCopies((count) => count + 1);
    if (trackEvent) Zoz.shared.track(trackEvent, {});
  }

  return (
    <span className="vz-prompt-forward__copy">
      <IconButton
        icon={copies ? <Check /> : <Copy />}
        label={t('base.promptForward.copyPrompt')}
        disabled={disabled}
        onClick={() => void copy()}
      />
      <span className="vz-visually-hidden" role="status">
        {copies > 0 && t('base.promptForward.copied')}
      </span>
    </span>
  );
}

function Target(props: PromptForwardActionsProps & { isEdited: boolean }) {
  const { prompt, spaceId, kind = 'install', disabled, prerequisiteHint, onForwarded } = props;
  const { t } = useI18n();
  // The view model is made for one space. The parent therefore uses `spaceId` as the key, and
  // another space mounts a new `Target` with a view model of its own.
  const vm = useViewModel(() => new PromptForwardVM(spaceId));
  // `isUnfinished` can be asked long after a render, so it reads the props through this and not
  // from its closure.
  const latest = useLatest(props);
  useUnfinishedWork({
    name: 'base.leaving.form',
    // "A" edited to "A!" is unfinished until `vm.forwarded` is "A!"; a further edit to "A!!" makes
    // it unfinished again. Copying the text doesn't settle it, and neither is an untouched prompt
    // ever unfinished.
    isUnfinished: () => latest().isEdited && latest().prompt !== vm.forwarded,
  });

  async function forward() {
    const uid = await vm.forward(prompt);
    // Without a uid the callback isn't called, so a dialog that closes on it stays open.
    if (uid) onForwarded?.(uid);
  }

  return (
    <div className="vz-prompt-forward__column">
      <fieldset className="vz-prompt-forward__bots">
        <legend>{t('base.promptForward.selectBot')}</legend>
        <BotChoices vm={vm} />
      </fieldset>
      {prerequisiteHint && <div className="vz-prompt-forward__hint">{prerequisiteHint}</div>}
      <VZButton
        block
        variant="primary"
        icon={<Send />}
        loading={vm.forwarding}
        disabled={disabled || !vm.selected}
        onClick={() => void forward()}
      >
        {t(vm.forwarding ? 'base.promptForward.forwarding' : SEND_LABELS[kind])}
      </VZButton>
    </div>
  );
}

function BotChoices({ vm }: { vm: PromptForwardVM }) {
  const { t } = useI18n();
  // A name unique to this component, so that the radio buttons of two such lists on one page don't
  // exclude each other.
  const group = useId();
  // Bots that are already there stay on offer when a later load fails; the error takes their place
  // only when there are none to show.
  if (!vm.data && vm.failure !== undefined) {
    const retry = (
      <VZButton size="sm" onClick={vm.load}>
        {t('base.promptForward.retry')}
      </VZButton>
    );
    return (
      <Notice tone="error" action={retry}>
        {t('base.promptForward.botError')}
      </Notice>
    );
  }
  if (!vm.data?.length) {
    // An array here is an empty one, so the user has no bots; undefined means that they are still
    // loading.
    const note = t(vm.data ? 'base.promptForward.botEmpty' : 'base.promptForward.botLoading');
    return <p className="vz-prompt-forward__hint">{note}</p>;
  }
  return vm.data.map(({ uid, name, description }) => (
    <label key={uid} className="vz-prompt-forward__bot">
      <input
        type="radio"
        className="vz-radio"
        name={group}
        checked={uid === vm.selected?.uid}
        onChange={() => vm.select(uid)}
      />
      <span>
        <CutText>{name || uid}</CutText>{' '}
        {description && <CutText className="vz-prompt-forward__hint">{description}</CutText>}
      </span>
    </label>
  ));
}
