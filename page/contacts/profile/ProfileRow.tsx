/*
 * Lays out the labelled rows of a profile, among them the remark row that switches between reading
 * and editing. The remark row keeps no state of its own: the caller owns the remark, the draft and
 * the two flags, and the row reports what the user does through the `on` callbacks. It shows the
 * draft only while `editing` is set, so the caller must fill the draft when editing starts and
 * clear the flag after a save or a cancel.
 */
import { Pencil } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { onEscape, useFocusAfterEditing } from '@/framework/controls/inlineEditing';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import type { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { useKeptWork } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import '@/framework/controls/Sections.css';
import './ProfileRow.css';

const MAX_REMARK_LENGTH = 30;

/** Rows that belong together, under a hairline. */
export function ProfileSection({ children }: { children: ReactNode }) {
  return <div className="vz-section">{children}</div>;
}

/** One labelled fact of a profile. `muted` is for a value that only says that there is none. */
export function ProfileRow({ label, muted, children }: { label: string; muted?: boolean; children: ReactNode }) {
  // The fieldset with its `aria-label` ties the value, and a button beside it, to the label for
  // screen readers.
  return (
    <fieldset className="vz-profile-row" aria-label={label}>
      <span className="vz-profile-row__label">{label}</span>
      <div className={classNames('vz-profile-row__value', muted && 'vz-profile-row__value--muted')}>{children}</div>
    </fieldset>
  );
}

interface ProfileRemarkRowProps {
  texts: { label: string; empty: string; edit: string; placeholder: string; save: string };
  remark: string;
  editing: boolean;
  /**
   * The field is controlled: typing shows only once the caller has put the text from `onDraft`
   * back in here.
   */
  draft: string;
  kept: KeptInput<string>;
  saving: boolean;
  onEdit(): void;
  onDraft(draft: string): void;
  onCancel(): void;
  onSave(): void;
}

/** The viewer's private name for somebody, edited in place. Enter saves; Escape leaves the field, not the dialog. */
export function ProfileRemarkRow({ texts, remark, editing, draft, kept, saving, ...on }: ProfileRemarkRowProps) {
  const { t } = useI18n();
  const editButton = useFocusAfterEditing(editing);
  // Hands over a draft only while the field is open; with `undefined` there is no unfinished text.
  // Like the other hooks, it has to stay above the early return, since both modes must call the
  // same hooks in the same order.
  useKeptWork(kept, editing ? draft : undefined, remark);
  // While a save runs, Escape cancels nothing, Enter starts no second save and the field is
  // read-only, so the draft can't change on its way.
  const cancelOnEscape = onEscape(() => !saving && on.onCancel());

  if (!editing) {
    return (
      <ProfileRow label={texts.label} muted={!remark}>
        <span>{remark || texts.empty}</span>
        <IconButton ref={editButton} size="sm" icon={<Pencil />} label={texts.edit} onClick={on.onEdit} />
      </ProfileRow>
    );
  }
  return (
    <fieldset className="vz-profile-row vz-profile-row--editing" aria-label={texts.label} onKeyDown={cancelOnEscape}>
      <VZInput
        autoFocus
        aria-label={texts.label}
        placeholder={texts.placeholder}
        maxLength={MAX_REMARK_LENGTH}
        value={draft}
        readOnly={saving}
        onChange={on.onDraft}
        onEnterPress={() => !saving && on.onSave()}
      />
      <VZButton disabled={saving} onClick={on.onCancel}>
        {t('base.common.cancel')}
      </VZButton>
      <VZButton variant="primary" loading={saving} onClick={on.onSave}>
        {texts.save}
      </VZButton>
    </fieldset>
  );
}
