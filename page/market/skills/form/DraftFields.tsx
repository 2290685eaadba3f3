/*
 * Holds the form sections that describe a skill, shared by the dialogs for creating and for
 * editing: who may see it, and its icon, display name, category and tags. The components keep no
 * copy of the values. They read the draft at render and change it through edit or setIcon, and
 * each section listens to the draft to render again. The one thing held here is an icon file that
 * waits to be cropped.
 */
import { ImagePlus } from 'lucide-react';
import { useRef, useState } from 'react';
import { Field } from '@/framework/controls/Field';
import { FileChooser } from '@/framework/controls/FileChooser';
import { Notice } from '@/framework/controls/Notice';
import { Select } from '@/framework/controls/Select';
import { VZInput } from '@/framework/controls/VZInput';
import { lateDialog } from '@/framework/late/lateDialog';
import { Picture } from '@/framework/pictures/Picture';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { PluginIcon } from '../../parts/PluginIcon';
import { RequiredLabel } from '../../parts/VersionFields';
import { VisibilityField } from '../../parts/VisibilityField';
import type { SkillCategory } from '../../records/skills';
import { visibilityLabel } from '../../records/vocabulary';
import { MAX_DISPLAY_NAME, type SkillDraft } from './SkillDraft';
import { TagField } from './TagField';
import './form.css';

/**
 * The dynamic import keeps the cropping code out of the form's own code. The dialog is rendered
 * only once a file has been chosen.
 */
const IconCropModal = lateDialog(() => import('./IconCropModal').then((code) => code.IconCropModal));

interface AudienceProps {
  draft: SkillDraft;
  /** The choice takes the skill off the market until it is published again. */
  unlists?: boolean;
}

export function Audience({ draft, unlists }: AudienceProps) {
  useListener(draft);
  const { t } = useI18n();
  const { visibility } = draft;
  // Only 'private' and 'space' can be chosen. Any other visibility is shown as plain text, with no
  // control that could overwrite it.
  return (
    <section className="vz-skill-form__section">
      <h3>{t('skillMarket.plugin.columnVisibility')}</h3>
      {visibility === 'private' || visibility === 'space' ? (
        <VisibilityField value={visibility} onChange={(next) => draft.edit({ visibility: next })} />
      ) : (
        <p>{`${visibilityLabel(visibility)} · ${t('skillMarket.plugin.visibilityAdminManaged')}`}</p>
      )}
      {unlists && <Notice tone="warning">{t('skillMarket.plugin.visibilityChangeUnlists')}</Notice>}
    </section>
  );
}

interface BasicInfoProps {
  draft: SkillDraft;
  /** The English name, which picks the letters and the colour of an icon that isn't there. */
  skillName: string;
  categories: readonly SkillCategory[];
}

export function BasicInfo({ draft, skillName, categories }: BasicInfoProps) {
  useListener(draft);
  const { t } = useI18n();
  // The entry with the id 'all' is left out, so it can't be picked as the category of a skill.
  const offered = categories.filter(({ id }) => id !== 'all').map(({ id, name }) => ({ value: id, label: name }));
  const isOffered = (categoryId: string) => offered.some(({ value }) => value === categoryId);
  // Stands first in the list unless the stored category is among those offered. A skill that has
  // such a category can thus be moved to another but not back to none. The placeholder is also
  // what the select shows while the draft's category isn't on offer.
  const choose = { value: '', label: t('skillMarket.form.categoryPlaceholder') };
  return (
    <section className="vz-skill-form__section">
      <h3>{t('skillMarket.form.basicInfoSection')}</h3>
      <div className="vz-skill-form__identity">
        <IconButton draft={draft} skillName={skillName} />
        <Field label={<RequiredLabel>{t('skillMarket.form.displayName')}</RequiredLabel>}>
          <VZInput
            required
            maxLength={MAX_DISPLAY_NAME}
            value={draft.displayName}
            placeholder={t('skillMarket.form.displayNamePlaceholder')}
            onChange={(displayName) => draft.edit({ displayName })}
          />
        </Field>
      </div>
      <Field label={<RequiredLabel>{t('skillMarket.form.category')}</RequiredLabel>}>
        <Select
          required
          options={isOffered(draft.storedCategoryId) ? offered : [choose, ...offered]}
          value={isOffered(draft.categoryId) ? draft.categoryId : ''}
          onChange={(categoryId) => draft.edit({ categoryId })}
        />
      </Field>
      <TagField vm={draft.tags} />
    </section>
  );
}

/**
 * Not the framework control of the same name, but the picture of the skill as a button that opens
 * the file chooser. A newly set icon comes first, so its preview covers the stored one. Without it
 * PluginIcon draws the stored address or, lacking that, something made from the name. The plus
 * sign is left for a skill with neither a new icon nor a name.
 */
function IconButton({ draft, skillName }: { draft: SkillDraft; skillName: string }) {
  const { t } = useI18n();
  const chooser = useRef<HTMLInputElement>(null);
  // The chosen file is only a candidate: the draft changes when the crop dialog confirms, through
  // setIcon. Closing that dialog clears the file, which takes the dialog away and leaves the
  // draft's icon as it is.
  const [file, setFile] = useState<File>();
  const { icon, iconAddress } = draft;
  const label = t('skillMarket.form.uploadIcon');
  return (
    <>
      <button
        type="button"
        className="vz-skill-form__icon"
        title={label}
        aria-label={label}
        onClick={() => chooser.current?.click()}
      >
        {icon ? (
          <Picture src={icon.preview} alt="" vectors />
        ) : skillName ? (
          <PluginIcon icon={iconAddress} name={skillName} size={56} />
        ) : (
          <ImagePlus aria-hidden />
        )}
      </button>
      <FileChooser ref={chooser} accept="image/*" onChoose={setFile} />
      {file && <IconCropModal file={file} onConfirm={draft.setIcon} onClose={() => setFile(undefined)} />}
    </>
  );
}
