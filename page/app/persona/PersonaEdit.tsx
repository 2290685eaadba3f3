/*
 * Draws the editor of one persona grant and passes its changes to the view model. Prompt and
 * active switch are form values that wait for the save button and go out together, while the
 * global switch, the removal of a scope and the deletion act by themselves. The owner hears of a
 * successful save or global toggle through `onChange`, and of a deletion through `onDeleted`.
 */
import { useEffect, useState } from 'react';
import { botNameOf, type OboGrant } from '@/contacts/persona/oboService';
import { PersonaEditVM } from '@/contacts/persona/PersonaEditVM';
import { ListItem, ListItemButton, ListItemButtonType, ListItemSwitch } from '@/framework/controls/ListItem';
import { toast } from '@/framework/controls/toast';
import { VZButton } from '@/framework/controls/VZButton';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useUnfinishedForm } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { PersonaScopes } from './PersonaScopes';
import { PromptField } from './PromptField';
import '@/framework/controls/Sections.css';

const DELETE_CONFIRMATION_MS = 5000;

interface PersonaEditProps {
  grant: OboGrant;
  onDeleted(): void;
  onChange(): void;
}

export function PersonaEdit({ grant, onDeleted, onChange }: PersonaEditProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new PersonaEditVM(grant));
  // Seeded from the prop at the first render; a later `grant` prop does not move the switch.
  const [active, setActive] = useState(Boolean(grant.active));
  const [saving, setSaving] = useState(false);
  const { grant: stored } = vm;
  // The key holds the grant's id, which keeps the texts of two personas apart. A grant without a
  // prompt starts with an empty text.
  const [prompt, setPrompt, , untilSaved] = useKeptText(`persona:${grant.id}`, stored.persona_prompt ?? '');
  // Compares with the view model's grant rather than the prop. Both sides become booleans first,
  // so a missing value counts as off and is no difference.
  useUnfinishedForm(active !== Boolean(stored.active));

  async function save() {
    setSaving(true);
    const saved = await untilSaved(() => vm.savePersonaForm(prompt, active), active);
    // Comes before the check of the answer, so that the button is usable again after a refused
    // save too.
    setSaving(false);
    if (!saved) return;
    toast.success(t('base.persona.save.saved'));
    onChange();
  }

  async function toggleGlobal(on: boolean) {
    // The switch shows `vm.isGlobal` and has no state here, so a toggle that fails has nothing to
    // take back.
    if (await vm.toggleGlobal(on)) onChange();
  }

  return (
    <div className="vz-persona-edit">
      <div className="vz-section">
        <ListItem title={t('base.persona.edit.associatedBot')} subTitle={botNameOf(grant)} />
        <div className="vz-persona-edit__inset">
          <PromptField label={t('base.persona.edit.promptLabel')} value={prompt} onChange={setPrompt} />
        </div>
        <ListItemSwitch title={t('base.persona.edit.active')} checked={active} onCheck={setActive} />
        <div className="vz-persona-edit__inset">
          <VZButton variant="primary" block loading={saving} onClick={() => void save()}>
            {t(saving ? 'base.persona.save.inProgress' : 'base.persona.save.label')}
          </VZButton>
        </div>
        <ListItem
          title={t('base.persona.edit.mode')}
          subTitle={t(grant.mode === 'draft' ? 'base.persona.edit.modeDraft' : 'base.persona.edit.modeAuto')}
        />
        <ListItemSwitch
          title={t('base.persona.edit.globalSwitch')}
          checked={vm.isGlobal}
          onCheck={(on) => void toggleGlobal(on)}
        />
      </div>
      <PersonaScopes vm={vm} />
      <div className="vz-section">
        <DeleteRow vm={vm} onDeleted={onDeleted} />
      </div>
    </div>
  );
}

/** Deletes at the second of two clicks. */
function DeleteRow({ vm, onDeleted }: { vm: PersonaEditVM; onDeleted(): void }) {
  const { t } = useI18n();
  // Goes from idle to confirming to deleting. A confirmation that runs out and a deletion that
  // fails both lead back to idle.
  const [step, setStep] = useState<'idle' | 'confirming' | 'deleting'>('idle');

  useEffect(() => {
    if (step !== 'confirming') return;
    const timer = setTimeout(() => setStep('idle'), DELETE_CONFIRMATION_MS);
    // Leaving the step clears its timer. With a second click after 3 s, the timer due at 5 s would
    // otherwise set a running deletion back to idle.
    return () => clearTimeout(timer);
  }, [step]);

  // A click while deleting matches neither branch, so one deletion cannot start another.
  async function advance() {
    if (step === 'idle') {
      setStep('confirming');
      toast.warning(t('base.persona.delete.confirmToast'));
    } else if (step === 'confirming') {
      setStep('deleting');
      // After a success the step stays at deleting, and the row takes no further clicks.
      if (await vm.deleteGrant()) onDeleted();
      else setStep('idle');
    }
  }

  return (
    <ListItemButton
      type={ListItemButtonType.warn}
      title={t(step === 'idle' ? 'base.persona.delete.label' : 'base.persona.delete.confirmAction')}
      onClick={() => void advance()}
    />
  );
}
