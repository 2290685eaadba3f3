/*
 * Draws the text field and the colour swatches of a generated avatar. It keeps no edit of its own:
 * `edit` comes from the parent, and a change goes back through `onChange` to return as a new
 * `edit`. The counter below the field follows from the text at each drawing.
 */
import { MAX_VISIBLE, visibleCount } from '@shared/groupAvatar';
import { Check } from 'lucide-react';
import { classNames } from '@/framework/controls/classNames';
import { Field } from '@/framework/controls/Field';
import { VZInput } from '@/framework/controls/VZInput';
import { useI18n } from '@/framework/text/I18nProvider';
import type { AvatarEdit } from './avatarDraft';
import { useGroupAvatarPalette } from './palette';

interface GroupAvatarEditFormProps {
  edit: AvatarEdit;
  /**
   * Reaches the swatches through their `fieldset`, which in HTML disables the buttons inside it.
   */
  disabled: boolean;
  /**
   * Gets just the field that changed, the text or the colour, so the receiver has to merge it into
   * the rest, as the view model's `changeForm` does with `withForm`.
   */
  onChange(change: Partial<AvatarEdit>): void;
}

/** The text and the colour of a generated avatar. */
export function GroupAvatarEditForm({ edit, disabled, onChange }: GroupAvatarEditFormProps) {
  const { t } = useI18n();
  // A swatch is marked by its own `index`, not by its place in the list. If no entry has the
  // edit's `colorIndex`, none is marked.
  const palette = useGroupAvatarPalette();
  // Measured by the shared `visibleCount` and not by `text.length`, so the number shown and the
  // limit `MAX_VISIBLE` use the same unit.
  const count = visibleCount(edit.text);
  // A text of exactly `MAX_VISIBLE` still fits. Going over it changes the hint and its style only;
  // the text isn't cut, and `onChange` still passes it on.
  const isExceeded = count > MAX_VISIBLE;

  const hint = (
    <span className={classNames('vz-group-avatar__count', isExceeded && 'vz-group-avatar__count--exceeded')}>
      <span>{t(`base.groupAvatarEdit.${isExceeded ? 'customTextExceededHint' : 'customTextHint'}`)}</span>
      <span>{t('base.groupAvatarEdit.customTextCount', { values: { count } })}</span>
    </span>
  );

  return (
    <>
      <Field label={t('base.groupAvatarEdit.customText')} hint={hint}>
        <VZInput
          value={edit.text}
          placeholder={t('base.groupAvatarEdit.customTextPlaceholder')}
          disabled={disabled}
          onChange={(text) => onChange({ text })}
        />
      </Field>
      <fieldset className="vz-group-avatar__colors" disabled={disabled}>
        <legend className="vz-field__label">{t('base.groupAvatarEdit.color')}</legend>
        {palette.map(({ index, main }) => (
          <button
            key={index}
            type="button"
            className="vz-group-avatar__swatch"
            style={{ color: main }}
            aria-label={`avatar-color-${index}`}
            aria-pressed={index === edit.colorIndex}
            onClick={() => onChange({ colorIndex: index })}
          >
            {index === edit.colorIndex && <Check size={16} strokeWidth={3} />}
          </button>
        ))}
      </fieldset>
    </>
  );
}
