/*
 * Lets the user pick one of their bots, write an optional prompt and create a grant for it. The
 * bots and their loading state come from the parent's view model, while the selection and the
 * submitting flag live here. Picking a bot reveals the prompt and the button; submit() creates the
 * grant through the view model and hands it to onCreated, and without a grant the form stays.
 */
import { Bot, Check } from 'lucide-react';
import { useLayoutEffect, useState } from 'react';
import type { OboGrant } from '@/contacts/persona/oboService';
import type { BotOption } from '@/contacts/persona/ownBots';
import type { PersonaSettingsVM } from '@/contacts/persona/PersonaSettingsVM';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { LetterAvatar } from '@/framework/controls/LetterAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { PersonaLoading } from './PersonaLoading';
import { PromptField } from './PromptField';

interface PersonaCreateProps {
  vm: PersonaSettingsVM;
  onCreated(grant: OboGrant): void;
}

export function PersonaCreate({ vm, onCreated }: PersonaCreateProps) {
  const { t } = useI18n();
  useListener(vm);
  // Empty until a bot is picked. The form below also needs the uid to be in the current list, so
  // it disappears if that bot does.
  const [selectedUid, setSelectedUid] = useState('');
  const [submitting, setSubmitting] = useState(false);
  const [prompt, setPrompt, , untilSaved] = useKeptText('persona', '');
  const { myBots, myBotsLoading } = vm;

  // Before the first paint, which would else say that there are no bots.
  useLayoutEffect(() => {
    // Bots that are already there are not loaded again. The effect depends on vm alone, so an
    // empty answer doesn't start another load.
    if (vm.myBots.length === 0 && !vm.myBotsLoading) void vm.loadMyBots();
  }, [vm]);

  async function submit() {
    setSubmitting(true);
    // A missing grant becomes false, so untilSaved() gets either the grant or a plain false.
    const create = async () => (await vm.createGrant(selectedUid, prompt)) ?? false;
    // The flag is cleared on failure too, or the button would stay in its loading state.
    const grant = await untilSaved(create, selectedUid).finally(() => setSubmitting(false));
    if (grant) onCreated(grant);
  }

  // The notice about missing bots waits until loading has ended, as an empty list means nothing
  // before that.
  return (
    <div className="vz-persona">
      {myBotsLoading && <PersonaLoading />}
      {!myBotsLoading && myBots.length === 0 && (
        <EmptyState
          icon={<Bot />}
          title={t('base.persona.create.noBots')}
          description={t('base.persona.create.noBotsHint')}
        />
      )}
      <ul className="vz-persona__list">
        {myBots.map((bot) => (
          <BotRow key={bot.uid} bot={bot} selected={bot.uid === selectedUid} onSelect={() => setSelectedUid(bot.uid)} />
        ))}
      </ul>
      {myBots.some((bot) => bot.uid === selectedUid) && (
        <>
          <PromptField label={t('base.persona.edit.promptOptionalLabel')} value={prompt} onChange={setPrompt} />
          <VZButton variant="primary" block loading={submitting} onClick={() => void submit()}>
            {t(submitting ? 'base.persona.create.creating' : 'base.persona.create.submit')}
          </VZButton>
        </>
      )}
    </div>
  );
}

/**
 * One bot as a button that stays pressed while selected. Pressing it again changes nothing, since
 * onSelect sets the same uid.
 */
function BotRow({ bot, selected, onSelect }: { bot: BotOption; selected: boolean; onSelect(): void }) {
  return (
    <li className={classNames('vz-persona-card', selected && 'vz-persona-card--selected')}>
      <button type="button" className="vz-persona-card__main" aria-pressed={selected} onClick={onSelect}>
        <LetterAvatar name={bot.name} size={40} neutral />
        <span className="vz-persona-card__lines">
          <b>{bot.name}</b> <span className="vz-persona-card__detail">{bot.uid}</span>
        </span>
        {selected && <Check size={16} />}
      </button>
    </li>
  );
}
