/*
 * Renders the step of the connector form that holds its name, slug, icon, category, tags, slogan
 * and audience. Nothing is stored here: the fields show what the view model holds and hand each
 * change back to it. Most changes are patches for its edit method, while name and slug first pass
 * through helpers that answer a whole new draft. In review mode the icon is only displayed, the
 * category is locked and the audience is left out.
 */
import { Field } from '@/framework/controls/Field';
import { Notice } from '@/framework/controls/Notice';
import { Select } from '@/framework/controls/Select';
import { VZInput } from '@/framework/controls/VZInput';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useI18n } from '@/framework/text/I18nProvider';
import { RequiredLabel } from '../../parts/VersionFields';
import { VisibilityField } from '../../parts/VisibilityField';
import { ConnectorIcon } from '../ConnectorIcon';
import type { ConnectorFormVM } from './ConnectorFormVM';
import { MAXLEN, withName, withSlug } from './connectorDraft';
import { FormSection } from './FormSection';
import { IconPicker } from './IconPicker';
import { TagsInput } from './TagsInput';

/**
 * The changelog lies beside the draft in the view model, and its limit is likewise not among those
 * of MAXLEN.
 */
const MAX_CHANGELOG = 1000;
const ICON_SIZE = 72;

export function BasicsStep({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  const { draft, mode } = vm;
  // A request for a new version carries neither icon nor category.
  const isReview = mode === 'review';
  // While none is chosen, the list shows that instead of the first name.
  const noCategory = { value: '', label: t('skillMarket.form.categoryPlaceholder'), hidden: true };
  // The name takes the focus only in a new form that has none yet, so a restored name is left
  // alone. Focusing the category asks for the list again while it is empty, which is how a failed
  // first load is repeated. The options come from categoryNames rather than categories, since a
  // connector's own category must stay selectable even when the list lacks it.
  return (
    <>
      <FormSection title={t('mcp.create.sectionBasics')} description={t('mcp.create.sectionBasicsDesc')}>
        <div className="vz-connector-form__head">
          {isReview && vm.editing ? (
            <ConnectorIcon connector={vm.editing} size={ICON_SIZE} />
          ) : (
            <IconPicker address={vm.iconAddress} onPick={vm.icon.pick} onRemove={vm.removeIcon} />
          )}
          <Field label={<RequiredLabel>{t('mcp.create.name')}</RequiredLabel>}>
            <VZInput
              required
              autoFocus={mode === 'create' && !draft.name}
              value={draft.name}
              maxLength={MAXLEN.name}
              placeholder={t('mcp.create.namePlaceholder')}
              onChange={(name) => vm.setDraft(withName(draft, name))}
            />
          </Field>
        </div>
        <Field label={t('mcp.create.slug')} hint={t('mcp.create.slugHint')}>
          <VZInput
            value={draft.slug}
            maxLength={MAXLEN.name}
            placeholder={t('mcp.create.slugPlaceholder')}
            onChange={(slug) => vm.setDraft(withSlug(draft, slug))}
          />
        </Field>
        <div className="vz-connector-form__pair">
          <Field label={t('mcp.create.category')} hint={isReview ? t('mcp.review.iconAndCategoryStay') : undefined}>
            <Select
              options={[noCategory, ...vm.categoryNames.map((name) => ({ value: name, label: name }))]}
              value={draft.category}
              disabled={isReview}
              onFocus={() => vm.categories.length === 0 && void vm.loadCategories()}
              onChange={(category) => vm.edit({ category })}
            />
          </Field>
          <Field label={t('mcp.create.tags')}>
            <TagsInput
              value={draft.tags}
              placeholder={t('mcp.create.tagsInputPlaceholder')}
              onChange={(tags) => vm.edit({ tags })}
            />
          </Field>
        </div>
        <Field label={t('mcp.create.slogan')}>
          <VZInput
            value={draft.slogan}
            maxLength={MAXLEN.slogan}
            placeholder={t('mcp.create.sloganPlaceholder')}
            onChange={(slogan) => vm.edit({ slogan })}
          />
        </Field>
      </FormSection>
      {!isReview && <Audience vm={vm} />}
    </>
  );
}

/**
 * The changelog field belongs to the visibility 'space' alone, in step with mayPublish, which then
 * refuses a blank one. Switching to another visibility hides the field but keeps its text in the
 * view model, so it is back after switching again; a save passes it on only for 'space'. The
 * warning compares the chosen visibility with what is stored, not with the previous choice.
 */
function Audience({ vm }: { vm: ConnectorFormVM }) {
  const { t } = useI18n();
  return (
    <FormSection title={t('skillMarket.plugin.columnVisibility')}>
      <VisibilityField value={vm.draft.visibility} onChange={(visibility) => vm.edit({ visibility })} />
      {vm.unlists && <Notice tone="warning">{t('skillMarket.plugin.visibilityChangeUnlists')}</Notice>}
      {vm.draft.visibility === 'space' && (
        <Field label={<RequiredLabel>{t('skillMarket.review.fieldChangelog')}</RequiredLabel>}>
          <VZTextArea
            required
            minRows={3}
            maxLength={MAX_CHANGELOG}
            value={vm.changelog}
            placeholder={t('skillMarket.review.changelogPlaceholder')}
            onChange={vm.setChangelog}
          />
        </Field>
      )}
    </FormSection>
  );
}
