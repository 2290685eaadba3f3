/*
 * Connects the templates' view model with the toasts and usage events of this page. A change is
 * announced to `onBegun` when it starts, and the function returned there reports its failure.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { TEMPLATE_FAILURES, type TemplatesHost } from '../templates/TemplatesVM';

const SUCCESSES = {
  created: 'summary.templates.custom.createSuccess',
  saved: 'summary.templates.custom.saveSuccess',
  reset: 'summary.templates.custom.resetSuccess',
  deleted: 'summary.templates.custom.deleteSuccess',
} as const;

/** The creation page says in toasts what became of a change. */
export const templatesHost: TemplatesHost = {
  onDone(deed, { id }) {
    // Only a new template is counted; the other deeds just get their toast.
    if (deed === 'created') Zoz.shared.track('template_created', { object_id: id, template_type: 'summary_topic' });
    toast.success(t(SUCCESSES[deed]));
  },
  onBegun(deed) {
    const complain = beginDeed(TEMPLATE_FAILURES[deed]);
    return (failure) => {
      complain(failure);
      return undefined;
    };
  },
};
