// Ready-made requests: the presets that come with the client, those of the service, and what choosing one writes.
import { Zoz } from '@/framework/analytics/zoz';
import { t } from '@/framework/text/i18n';
import type { TemplateIcon, TopicTemplate } from './records';

const PRESETS = {
  project_progress: { icon: 'FileText', tone: 'blue' },
  task_tracking: { icon: 'ListChecks', tone: 'blue' },
  weekly_report: { icon: 'Calendar', tone: 'purple' },
  chat_content: { icon: 'MessageSquare', tone: 'cyan' },
  personal_weekly_report: { icon: 'Calendar', tone: 'purple' },
  okr_alignment: { icon: 'ListChecks', tone: 'blue' },
  todo_extraction: { icon: 'ListChecks', tone: 'orange' },
  feedback_triage: { icon: 'MessageSquare', tone: 'cyan' },
} as const satisfies Record<string, { icon: TemplateIcon; tone: TemplateTone }>;

type PresetId = keyof typeof PRESETS;

/** A preset before its texts are looked up in the locale of the moment. */
export interface LocalTemplate {
  id: PresetId;
}

export const TOPIC_TEMPLATES: readonly LocalTemplate[] = (Object.keys(PRESETS) as PresetId[]).map((id) => ({ id }));

export function resolveTemplate(template: LocalTemplate | TopicTemplate): TopicTemplate {
  if ('label' in template) return template;
  const { id } = template;
  return {
    id,
    icon: PRESETS[id].icon,
    type: 'fixed',
    label: t(`summary.templates.${id}.label`),
    description: t(`summary.templates.${id}.description`),
    pattern: t(`summary.templates.${id}.pattern`),
  };
}

/** The colour of a card's icon. */
export type TemplateTone = 'blue' | 'purple' | 'orange' | 'cyan';

const ICON_TONES = new Map<string | undefined, TemplateTone>([
  ['Calendar', 'purple'],
  ['MessageSquare', 'cyan'],
  ['ListChecks', 'orange'],
]);

export function resolveTemplateTone({ id, icon, is_custom }: Pick<TopicTemplate, 'id' | 'icon' | 'is_custom'>) {
  if (is_custom) return 'purple';
  const tone = Object.hasOwn(PRESETS, id) ? PRESETS[id as PresetId].tone : ICON_TONES.get(icon);
  return tone ?? 'blue';
}

/** The words that stand before a template's label and description. */
export interface TemplatePromptLabels {
  topic: string;
  context: string;
}

export interface TemplateSelection {
  text: string;
  /** What the user will want to replace first. */
  range?: readonly [start: number, end: number];
}

/** The request that choosing a template writes. */
export function computeTemplateSelection(template: TopicTemplate, labels?: TemplatePromptLabels): TemplateSelection {
  const { label, description, pattern, type, placeholders = [] } = template;
  if (labels) {
    const lines = [label && `${labels.topic}: ${label}`, description && `${labels.context}: ${description}`];
    return { text: lines.filter(Boolean).join('\n') };
  }
  if (template.is_custom) return { text: [label, description].filter(Boolean).join('\n') };

  // A function, since a label may hold what `replace` takes for a pattern.
  const text = placeholders.reduce((filled, { key, label }) => filled.replace(`{${key}}`, () => label), pattern);
  const [first] = placeholders;
  if (type !== 'parameterized' || !first) return { text };
  const start = pattern.indexOf(`{${first.key}}`);
  return { text, range: start < 0 ? first.position : [start, start + first.label.length] };
}

export function trackPresetTemplateEditOpened({ id, is_custom }: Pick<TopicTemplate, 'id' | 'is_custom'>): void {
  if (is_custom) return;
  Zoz.shared.track('smart_summary_preset_template_edit_opened', { template_id: id, is_custom: false });
}
