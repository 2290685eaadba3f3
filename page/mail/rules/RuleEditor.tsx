/*
 * Shows the form of a forwarding rule in a dialog and hands the result to the view model. The
 * whole form is one draft, made by draftOf; the parts for conditions and targets receive it with
 * an edit function and send back just the fields they change. ruleInputOf turns the draft into the
 * input that is saved, and the same shape serves to notice changes and to keep an unfinished form.
 * Both parts are laid out by FormPart, which also moves the focus into a row that was added.
 */
import { Plus, X } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { flushSync } from 'react-dom';
import { Checkbox } from '@/framework/controls/Checkbox';
import { Field } from '@/framework/controls/Field';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { Segments } from '@/framework/controls/Segments';
import { Select } from '@/framework/controls/Select';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useKeptForm } from '@/framework/leaving/kept/useKeptForm';
import { useChanged } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { getErrorMessage } from '../gateway/failures';
import type { MailRule, MailRuleCondition, MailRuleField } from '../gateway/records';
import { contentFields, maxConditions, peopleFields } from './conditions';
import type { RulesVM } from './RulesVM';
import {
  areTargetsValid,
  type ConditionRow,
  canSaveDraft,
  countTargets,
  draftOf,
  maxTargets,
  nextCondition,
  type RuleDraft,
  ruleInputOf,
  targetRow,
  withField,
} from './ruleDraft';

const MAX_NAME_LENGTH = 100;
const MAX_VALUE_LENGTH = 500;

interface RuleEditorProps {
  vm: RulesVM;
  /** Of the mailbox. */
  address: string;
  /**
   * Absent for a new rule. The missing id is then what makes the view model create a rule instead
   * of updating one.
   */
  rule?: MailRule;
  onClose(): void;
}

/** The form for a new rule, or for the given one. */
export function RuleEditor({ vm, address, rule, onClose }: RuleEditorProps) {
  const { t } = useI18n();
  // Read on the first render only, so a list that is loaded again meanwhile doesn't overwrite what
  // the user has typed.
  const [draft, setDraft] = useState(() => draftOf(rule));
  // The view model's failure may also stem from a switch or a deletion. This flag lets the form
  // show it only after a save of its own.
  const [hasFailed, setFailed] = useState(false);
  // Starts from the draft of the current render, so changes that belong together have to go into
  // one call: of two calls in the same event, the second would undo the first.
  const edit = (changes: Partial<RuleDraft>) => setDraft({ ...draft, ...changes });
  const fields = ruleInputOf(draft);
  // The kind contains the address and the rule's id, which keeps the forms of different rules
  // apart. A new rule has no id, so its kind ends in "undefined" and there is one such form for
  // each mailbox.
  const leave = useKeptForm(
    {
      kind: `mail-rule:${address}:${rule?.id}`,
      fields,
      isChanged: useChanged(fields),
      isSaving: vm.saving,
      // The kept fields have no id, but draftOf takes a whole rule. Which rule gets updated is
      // decided by the rule prop and not by this id.
      takeUp: (kept) => setDraft(draftOf({ ...kept, id: '' })),
    },
    onClose,
  );
  // While a save runs the form stays, since its outcome either closes it or is shown in it.
  // Otherwise the kept form has its say before the dialog goes.
  const close = () => vm.saving || leave();

  async function save() {
    // The view model also answers false when a save is already running, which would look like a
    // failure here. So that case ends before the call.
    if (!canSaveDraft(draft) || vm.saving) return;
    setFailed(false);
    // After success the form closes directly and not through leave, as nothing unfinished remains.
    // After a failure the draft stays as typed for another try.
    if (await vm.save(ruleInputOf(draft), rule?.id)) onClose();
    else setFailed(true);
  }

  // Visible for as long as it is mounted: the page opens and closes the form by mounting it, so
  // each opening starts with fresh state.
  return (
    <VZModal
      visible
      width={680}
      title={t(rule ? 'mail.rules.editTitle' : 'mail.rules.createTitle')}
      onCancel={close}
      footer={
        <>
          <VZButton disabled={vm.saving} onClick={close}>
            {t('mail.actions.cancel')}
          </VZButton>
          <VZButton variant="primary" loading={vm.saving} disabled={!canSaveDraft(draft)} onClick={() => void save()}>
            {t(rule ? 'mail.actions.save' : 'mail.rules.create')}
          </VZButton>
        </>
      }
    >
      <div className="vz-mail-rule-form">
        <p className="vz-mail-rule-form__address">{address}</p>
        <Field label={t('mail.rules.name')}>
          <VZInput
            autoFocus
            value={draft.name}
            maxLength={MAX_NAME_LENGTH}
            placeholder={t('mail.rules.namePlaceholder')}
            onChange={(name) => edit({ name })}
          />
        </Field>
        <Conditions draft={draft} onEdit={edit} />
        <Targets draft={draft} onEdit={edit} />
        <Checkbox checked={draft.enabled} onChange={(enabled) => edit({ enabled })}>
          {t('mail.rules.enableAfterSave')}
        </Checkbox>
        {hasFailed && (
          <Notice tone="error">{getErrorMessage(vm.actionFailure?.error, t('mail.error.fallback'))}</Notice>
        )}
      </div>
    </VZModal>
  );
}

interface PartProps {
  draft: RuleDraft;
  onEdit(changes: Partial<RuleDraft>): void;
}

function Conditions({ draft, onEdit }: PartProps) {
  const { t } = useI18n();
  const { conditions, matchMode } = draft;
  // Finds the row by its key, because the changed row is a new object and would not be equal to
  // the old one. Its place in the list stays the same.
  const replace = (next: ConditionRow) =>
    onEdit({ conditions: conditions.map((condition) => (condition.key === next.key ? next : condition)) });
  // The key belongs to the row, the number to its place. When the second of three rows is removed,
  // the third is announced as 2 but keeps its inputs and what is in them.
  return (
    <FormPart
      title={t('mail.rules.conditionsTitle')}
      control={
        <Segments<RuleDraft['matchMode']>
          ariaLabel={t('mail.rules.matchMode')}
          options={[
            { value: 'all', label: t('mail.rules.matchAll') },
            { value: 'any', label: t('mail.rules.matchAny') },
          ]}
          value={matchMode}
          onChange={(mode) => onEdit({ matchMode: mode })}
        />
      }
      addText={t('mail.rules.addCondition')}
      isFull={conditions.length >= maxConditions}
      onAdd={() => onEdit({ conditions: [...conditions, nextCondition(conditions)] })}
      hint={t('mail.rules.conditionsHint', { values: { count: conditions.length, limit: maxConditions } })}
    >
      {conditions.map((condition, index) => (
        <ConditionFields
          key={condition.key}
          condition={condition}
          number={index + 1}
          onChange={replace}
          onRemove={() => onEdit({ conditions: conditions.filter((each) => each !== condition) })}
        />
      ))}
    </FormPart>
  );
}

interface ConditionFieldsProps {
  condition: ConditionRow;
  /** Tells the rows apart by name. */
  number: number;
  /**
   * Expects a whole row with its key unchanged; with another key the list would find nothing to
   * replace.
   */
  onChange(condition: ConditionRow): void;
  onRemove(): void;
}

function ConditionFields({ condition, number, onChange, onRemove }: ConditionFieldsProps) {
  const { t } = useI18n();
  const { field, operator, value } = condition;
  // The field's name is part of the text key, so a new field needs a text under its name and one
  // more with the ending Placeholder.
  const fieldOption = (name: MailRuleField) => ({ value: name, label: t(`mail.rules.${name}`) });
  return (
    <div className="vz-mail-rule-form__row">
      <Select<MailRuleField>
        aria-label={`${t('mail.rules.conditionType')} ${number}`}
        options={[
          { label: t('mail.rules.conditionGroupContent'), options: contentFields.map(fieldOption) },
          { label: t('mail.rules.conditionGroupPeople'), options: peopleFields.map(fieldOption) },
        ]}
        value={field}
        onChange={(next) => onChange(withField(condition, next))}
      />
      <Select<MailRuleCondition['operator']>
        aria-label={`${t('mail.rules.conditionOperator')} ${number}`}
        options={[
          // Of an older rule. Once it is left, there is no way back.
          ...(operator === 'equals' ? [{ value: 'equals', label: t('mail.rules.equals'), hidden: true } as const] : []),
          { value: 'contains', label: t('mail.rules.contains') },
          { value: 'not_contains', label: t('mail.rules.not_contains') },
        ]}
        value={operator}
        onChange={(next) => onChange({ ...condition, operator: next })}
      />
      <VZInput
        aria-label={`${t(`mail.rules.${field}`)} ${number}`}
        value={value}
        maxLength={MAX_VALUE_LENGTH}
        placeholder={t(`mail.rules.${field}Placeholder`)}
        onChange={(text) => onChange({ ...condition, value: text })}
      />
      <IconButton icon={<X />} label={`${t('mail.rules.deleteCondition')} ${number}`} onClick={onRemove} />
    </div>
  );
}

/** An empty row is wrong only once the user has begun with them. */
function Targets({ draft, onEdit }: PartProps) {
  const { t } = useI18n();
  const { targets } = draft;
  const hasBegun = useChanged(targets);
  // A row is found by identity here, which works because an edit makes a new object for the
  // changed row alone. The copy keeps its key, so the input isn't built anew and holds the focus
  // while the user types.
  return (
    <FormPart
      title={t('mail.rules.actionsTitle')}
      addText={t('mail.rules.addAction')}
      isFull={targets.length >= maxTargets}
      onAdd={() => onEdit({ targets: [...targets, targetRow()] })}
      hint={t('mail.rules.targetsHint', { values: { count: countTargets(draft) } })}
      isInvalid={hasBegun && !areTargetsValid(draft)}
    >
      {targets.map((target, index) => (
        <div key={target.key} className="vz-mail-rule-form__row vz-mail-rule-form__row--target">
          <span>{t('mail.rules.forwardTo')}</span>
          <VZInput
            aria-label={`${t('mail.rules.forwardTo')} ${index + 1}`}
            value={target.address}
            placeholder={t('mail.rules.targetPlaceholder')}
            onChange={(address) =>
              onEdit({ targets: targets.map((each) => (each === target ? { ...target, address } : each)) })
            }
          />
          <IconButton
            icon={<X />}
            label={`${t('mail.rules.deleteAction')} ${index + 1}`}
            onClick={() => onEdit({ targets: targets.filter((each) => each !== target) })}
          />
        </div>
      ))}
    </FormPart>
  );
}

interface FormPartProps {
  title: string;
  control?: ReactNode;
  addText: string;
  isFull: boolean;
  onAdd(): void;
  hint: string;
  /**
   * Colours the hint as an error; the text itself stays the same.
   */
  isInvalid?: boolean;
  children: ReactNode;
}

/** A list of rows with a button that adds one. */
function FormPart({ title, control, addText, isFull, onAdd, hint, isInvalid = false, children }: FormPartProps) {
  // The form holds two of these parts at once, so a fixed id would tie both sections to the same
  // heading.
  const titleId = useId();
  const area = useFocusRescue();

  function add() {
    // Makes React put the new row into the page before the next line looks for it. With an
    // ordinary update the search would still end at the old last row.
    flushSync(onAdd);
    // Relies on onAdd appending the row and on its text field being the last input in it: with two
    // rows present, the focus goes to the third.
    [...(area.current?.querySelectorAll('input') ?? [])].at(-1)?.focus();
  }

  // The negative tabIndex lets a script focus the section without making it a stop for the Tab
  // key. Removing a row takes away the very button that was pressed, and the focus with it.
  return (
    <section ref={area} tabIndex={-1} className="vz-mail-rule-form__part" aria-labelledby={titleId}>
      <div className="vz-mail-rule-form__head">
        <h3 id={titleId}>{title}</h3>
        {control}
        <VZButton size="sm" icon={<Plus />} disabled={isFull} onClick={add}>
          {addText}
        </VZButton>
      </div>
      {children}
      <p className={isInvalid ? 'vz-field__hint vz-field__hint--error' : 'vz-field__hint'}>{hint}</p>
    </section>
  );
}
