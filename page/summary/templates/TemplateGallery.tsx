/*
 * Lists the presets and the user's own templates, both drawn by the same function from one view
 * model. Choosing a card goes to the caller through `onChoose`, while creating, editing and
 * deleting only change the view model, from which `TemplateDialogs` at the end opens the right
 * dialog. The second section also tells loading, failure and an empty list apart.
 */
import { Plus } from 'lucide-react';
import { useId } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TopicTemplate } from '../service/records';
import { TemplateCard } from './TemplateCard';
import { TemplateDialogs } from './TemplateDialogs';
import type { TemplatesVM } from './TemplatesVM';
import './TemplateGallery.css';

interface TemplateGalleryProps {
  vm: TemplatesVM;
  /**
   * Left out, it matches no card.
   */
  selectedId?: string;
  onChoose(template: TopicTemplate): void;
}

/** The presets, and below them the user's own templates, which can be made and changed here. */
export function TemplateGallery({ vm, selectedId, onChoose }: TemplateGalleryProps) {
  const { t } = useI18n();
  // One prefix for both heading ids, so that each section is named by its own heading even if the
  // page holds several galleries.
  const id = useId();
  // `presets` and `ownTemplates` are getters that build a new list at each read; reading them once
  // keeps the count and the cards in step. `isKnown` stays true when a later load fails, so the
  // error can stand above templates that are already there. Before the first answer it is false,
  // and the invitation to make a first template is held back.
  const { presets, ownTemplates, limit, canCreate, isKnown, hasFailed } = vm;
  // A preset can be edited but not deleted, so its card gets no delete button.
  const draw = (template: TopicTemplate) => (
    <li key={template.id}>
      <TemplateCard
        template={template}
        selected={template.id === selectedId}
        onClick={onChoose}
        onEdit={vm.edit}
        onDelete={template.is_custom ? vm.askToDelete : undefined}
      />
    </li>
  );

  return (
    <div className="vz-templates">
      <section aria-labelledby={`${id}-presets`}>
        <h3 id={`${id}-presets`}>{t('summary.create.templatesTitle')}</h3>
        <ul>{presets.map(draw)}</ul>
      </section>
      <section aria-labelledby={`${id}-own`}>
        <div className="vz-templates__head">
          <h3 id={`${id}-own`}>
            {t('summary.templates.custom.myTemplatesTitleWithCount', { values: { count: ownTemplates.length, limit } })}
          </h3>
          <VZButton variant="ghost" size="sm" icon={<Plus />} disabled={!canCreate} onClick={vm.create}>
            {t('summary.templates.custom.new')}
          </VZButton>
        </div>
        {!canCreate && <p>{t('summary.templates.custom.limitReached')}</p>}
        {hasFailed && (
          <Notice
            tone="error"
            action={
              <VZButton size="sm" onClick={vm.load}>
                {t('summary.common.retry')}
              </VZButton>
            }
          >
            {t('summary.common.loadingFailed')}
          </Notice>
        )}
        {ownTemplates.length > 0 && <ul>{ownTemplates.map(draw)}</ul>}
        {isKnown && ownTemplates.length === 0 && (
          <button type="button" className="vz-templates__first" disabled={!canCreate} onClick={vm.create}>
            <b>{t('summary.templates.custom.emptyTitle')}</b>
            <span>{t('summary.templates.custom.emptyDesc')}</span>
          </button>
        )}
      </section>
      <TemplateDialogs vm={vm} />
    </div>
  );
}
