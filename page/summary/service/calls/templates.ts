/*
 * Reads and changes the topic templates, both presets and those the user has made. The position of
 * `my` in the path separates the two: after the id it means the user's version of a preset, before
 * the id a template of their own. Calls that store or reset a template return the one from the
 * service's answer, so a caller can show it without loading the configuration again.
 */
import { apiPath } from '@/framework/rest/apiPath';
import { del, get, post, put } from '../httpClient';
import type { TopicTemplate, TopicTemplatesConfig } from '../records';

/** How many templates of their own a user may have, until the service says otherwise. */
export const DEFAULT_CUSTOM_TEMPLATE_LIMIT = 30;

/** The two texts of a template that a user may write. */
export type TemplateFields = Pick<TopicTemplate, 'label' | 'description'>;

type TemplateReply = { template: TopicTemplate };

export async function getTopicTemplatesConfig(): Promise<TopicTemplatesConfig> {
  const config = await get<Partial<TopicTemplatesConfig>>('summary-templates');
  // Each field gets its default separately. A limit of 0 is kept, because `??` replaces only null
  // and undefined.
  return {
    templates: config.templates ?? [],
    custom_template_limit: config.custom_template_limit ?? DEFAULT_CUSTOM_TEMPLATE_LIMIT,
  };
}

/** Stores the user's own version of a preset. */
export async function updateMyTopicTemplate(templateId: string, fields: TemplateFields): Promise<TopicTemplate> {
  const props = { template_id: templateId, is_custom: false };
  const path = apiPath`summary-templates/${templateId}/my`;
  return (await put<TemplateReply>(path, fields, 'smart_summary_preset_template_edited', props)).template;
}

/** Gives the preset back. */
export async function resetMyTopicTemplate(templateId: string): Promise<TopicTemplate> {
  // The answer to this deletion carries a template, unlike that of `deleteCustomTopicTemplate`,
  // whose result is ignored.
  return (await del<TemplateReply>(apiPath`summary-templates/${templateId}/my`)).template;
}

export async function createCustomTopicTemplate(
  fields: TemplateFields,
  properties: Record<string, unknown> = {},
): Promise<TopicTemplate> {
  // The caller's properties come last, so they add to `is_custom` and would also replace it.
  const props = { is_custom: true, ...properties };
  const event = 'smart_summary_custom_template_created';
  return (await post<TemplateReply>('summary-templates/my', fields, event, props)).template;
}

export async function updateCustomTopicTemplate(templateId: string, fields: TemplateFields): Promise<TopicTemplate> {
  const props = { template_id: templateId, is_custom: true };
  const path = apiPath`summary-templates/my/${templateId}`;
  return (await put<TemplateReply>(path, fields, 'smart_summary_custom_template_edited', props)).template;
}

export async function deleteCustomTopicTemplate(
  templateId: string,
  properties: Record<string, unknown> = {},
): Promise<void> {
  // The properties go out as given. Neither `template_id` nor `is_custom` is added here, so a
  // caller that wants them in the event has to pass them.
  await del(apiPath`summary-templates/my/${templateId}`, 'smart_summary_custom_template_deleted', properties);
}
