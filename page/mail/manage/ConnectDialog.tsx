/*
 * Shows the prompt for one of two setup methods and lets the user copy it. The chosen method and
 * the result of the last copy are local state, while the prompt and its explanations are derived
 * from the method on every render. Copying and closing go through the view model, whose
 * `connecting` mailbox decides whether the page shows the dialog at all.
 */
import { Check, Copy, Link } from 'lucide-react';
import { useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Notice } from '@/framework/controls/Notice';
import { Segments } from '@/framework/controls/Segments';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import type { AgentMailbox } from '../gateway/records';
import type { MailboxesVM } from './MailboxesVM';
import { type SetupMethod, setupPrompt } from './setupPrompt';

/**
 * Text keys by setup method, looked up with the selected value. Another method needs an entry here
 * and an option in the segments below. `as const` keeps each key a literal type instead of a plain
 * string.
 */
const TEXTS = {
  openclaw: {
    scenario: 'mail.agentMailboxes.openClawSetupScenario',
    benefit: 'mail.agentMailboxes.openClawSetupBenefit',
    notice: 'mail.agentMailboxes.openClawSetupNotice',
    title: 'mail.agentMailboxes.copyPromptTitle',
    description: 'mail.agentMailboxes.copyPromptDescription',
    note: 'mail.agentMailboxes.userChoosesAgent',
  },
  cli: {
    scenario: 'mail.agentMailboxes.cliSetupScenario',
    benefit: 'mail.agentMailboxes.cliSetupBenefit',
    notice: 'mail.agentMailboxes.cliSetupNotice',
    title: 'mail.agentMailboxes.cliPromptTitle',
    description: 'mail.agentMailboxes.cliPromptDescription',
    note: 'mail.agentMailboxes.cliSkillGuide',
  },
} as const;

/** Gives out the prompt that leads a bot to ask for this mailbox. The connection itself is made on the bot's link. */
export function ConnectDialog({ vm, mailbox }: { vm: MailboxesVM; mailbox: AgentMailbox }) {
  const { t } = useI18n();
  // Local state, so a dialog that is mounted anew starts with this method again.
  const [method, setMethod] = useState<SetupMethod>('openclaw');
  /** What became of the last try to copy, and of which prompt. */
  const [copy, setCopy] = useState<{ prompt: string; isDone: boolean }>();
  const texts = TEXTS[method];
  const prompt = setupPrompt(method, mailbox.address, ZERuv.shared.currentSpaceId);
  // A result counts only for the prompt on display. If the user copies the "openclaw" prompt and
  // changes to "cli" before the promise settles, the late result carries the old prompt, the
  // comparison fails, and the button doesn't claim that the "cli" prompt was copied.
  const outcome = copy?.prompt === prompt ? copy : undefined;

  function choose(next: SetupMethod) {
    setMethod(next);
    // The comparison of prompts alone wouldn't do here: on the way back to the first method its
    // prompt would match again and bring back an old check mark or error.
    setCopy(undefined);
  }

  // The outcome has three states. Undefined means that nothing was tried for this prompt and shows
  // the plain copy button, true shows the check mark, and false adds the error notice. That is why
  // the notice tests for `false` and not for a falsy value.
  return (
    <VZModal
      visible
      width={640}
      title={
        <span className="vz-mailbox-question">
          <Link size={20} />
          {t('mail.agentMailboxes.connectTitle')}
        </span>
      }
      onCancel={() => vm.showConnecting(undefined)}
      footer={
        <VZButton
          variant="primary"
          icon={outcome?.isDone ? <Check /> : <Copy />}
          onClick={() => void vm.copy(prompt).then((isDone) => setCopy({ prompt, isDone }))}
        >
          {t(outcome?.isDone ? 'mail.agentMailboxes.promptCopied' : 'mail.agentMailboxes.copyPrompt')}
        </VZButton>
      }
    >
      <div className="vz-mailbox-connect">
        <p>{t('mail.agentMailboxes.createdAddress', { values: { address: mailbox.address } })}</p>
        <Segments<SetupMethod>
          ariaLabel={t('mail.agentMailboxes.setupMethod')}
          options={[
            { value: 'openclaw', label: t('mail.agentMailboxes.openClawSetup') },
            { value: 'cli', label: t('mail.agentMailboxes.cliSetup') },
          ]}
          value={method}
          onChange={choose}
        />
        <dl>
          <dt>{t('mail.agentMailboxes.setupScenarioLabel')}</dt>
          <dd>{t(texts.scenario)}</dd>
          <dt>{t('mail.agentMailboxes.setupBenefitLabel')}</dt>
          <dd>{t(texts.benefit)}</dd>
          <dt>{t('mail.agentMailboxes.setupNoticeLabel')}</dt>
          <dd>{t(texts.notice)}</dd>
        </dl>
        <hr />
        <div>
          <h3>{t(texts.title)}</h3>
          <p>{t(texts.description)}</p>
        </div>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to scroll it */}
        <pre tabIndex={0}>{prompt}</pre>
        <p className="vz-mailbox-connect__note">
          <Link size={16} />
          {t(texts.note)}
        </p>
        {outcome?.isDone === false && <Notice tone="error">{t('mail.error.fallback')}</Notice>}
      </div>
    </VZModal>
  );
}
