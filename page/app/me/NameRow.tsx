/*
 * Shows the name with a pen, or a field with cancel and save, depending only on whether the edit
 * state has a draft. An empty draft still counts as editing, so the field can be cleared. A
 * successful save removes the draft and so brings the plain row back; a failed one leaves the
 * typed text in the field.
 */
import { Pencil } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { useKeptWork } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import type { MeEditVM } from './MeEditVM';
import { MeInfoNavRow } from './MeInfoRows';

const MAX_NAME_LENGTH = 20;

/** The account's name, which is edited in its row. */
export function NameRow({ name, edit }: { name: string; edit: MeEditVM }) {
  const { t } = useI18n();
  const { nameDraft, savingName = false } = edit.state;
  const editing = nameDraft !== undefined;
  useKeptWork(edit.keptName, nameDraft, name);
  const input = useRef<HTMLInputElement>(null);
  const pen = useRef<HTMLButtonElement>(null);
  // Stays false until the first editing, so that opening the panel doesn't move the focus to the
  // pen.
  const hasEdited = useRef(false);

  // The field loses the focus while it is disabled and when it goes.
  useEffect(() => {
    // Once set, it stays set. A click on the pen thus focuses the field, a running save is
    // skipped, and its end focuses the pen after success or the field again after a failure.
    hasEdited.current ||= editing;
    if (hasEdited.current && !savingName) (editing ? input : pen).current?.focus();
  }, [editing, savingName]);

  const cancel = () => edit.setNameDraft(undefined);
  // Enter and the button both lead here; saveName ignores a call while another save is running.
  const save = () => void edit.saveName();

  function cancelOnEscape(event: KeyboardEvent) {
    // An Escape meant for the input method must not discard the draft.
    if (event.key !== 'Escape' || belongsToInputMethod(event.nativeEvent)) return;
    // Keeps the dialog around the panel open.
    event.preventDefault();
    cancel();
  }

  if (!editing) {
    const label = t('base.me.editName');
    return (
      <MeInfoNavRow
        title={t('base.me.name')}
        value={name || t('base.common.notSet')}
        right={<IconButton ref={pen} size="sm" icon={<Pencil />} label={label} onClick={() => edit.editName()} />}
      />
    );
  }

  const editor = (
    <span className="vz-me-row__editor">
      <VZInput
        ref={input}
        value={nameDraft}
        maxLength={MAX_NAME_LENGTH}
        disabled={savingName}
        aria-label={t('base.me.name')}
        placeholder={t('base.me.setName')}
        onChange={(draft) => edit.setNameDraft(draft)}
        onEnterPress={save}
        onKeyDown={cancelOnEscape}
      />
      <VZButton disabled={savingName} onClick={cancel}>
        {t('base.common.cancel')}
      </VZButton>
      <VZButton variant="primary" loading={savingName} onClick={save}>
        {t('base.common.save')}
      </VZButton>
    </span>
  );
  return <MeInfoNavRow title={t('base.me.name')} value={editor} />;
}
