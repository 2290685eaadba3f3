import { t } from '@/framework/text/i18n';
import type { TopicTemplate } from '../service/records';
import { computeTemplateSelection } from '../service/templates';

/** A chosen template, with the text that it puts into the request. */
export interface SummaryWorkbenchTemplate {
  templateId: string;
  label: string;
  requirement: string;
  isCustom?: boolean;
  version?: number;
}

/** The template as two lines that name its topic and its content. */
export function promptOf(template: TopicTemplate): string {
  const labels = {
    topic: t('summary.templates.custom.promptTopic'),
    context: t('summary.templates.custom.promptContext'),
  };
  return computeTemplateSelection(template, labels).text;
}

/** A preset asks with its own pattern, until the user has written other words for it. */
export function topicTemplateToWorkbenchScope(template: TopicTemplate): SummaryWorkbenchTemplate {
  const { id, label, description, is_custom = false, is_overridden, version } = template;
  const pattern = template.pattern?.trim() || description.trim();
  const isOwnWording = is_custom || is_overridden;
  return {
    templateId: id,
    label,
    requirement: isOwnWording ? promptOf(template) : computeTemplateSelection({ ...template, pattern }).text,
    isCustom: is_custom,
    ...(typeof version === 'number' && { version }),
  };
}
