/*
 * Keeps the summary templates of each user: new ones of their own, and their wordings of the
 * presets. Both live in one table keyed by user and id, and what tells them apart is whether the
 * id belongs to a preset. Listing lays the stored wordings over the presets and appends the user's
 * own templates. Each write replaces the row with a higher version, and deleting the row of a
 * preset brings its built-in text back.
 */
import type { Language } from '../../domain/Refusal';
import { randomId } from '../../domain/secrets';
import { type Call, languageOf } from '../../http/api';
import type { Service } from '../../service';
import { rowKey, table } from '../../store/table';
import { RefusalCode, refusal, type SummaryApi } from '../envelope';
import { PRESETS, type Preset } from './presets';

/** Somebody's own template, or their wording of a preset, whose id it then has. */
interface Template {
  id: string;
  uid: string;
  label: string;
  description: string;
  /** Counts the wordings. */
  version: number;
}

/**
 * Reworded presets do not count towards this.
 */
const MAX_OWN_TEMPLATES = 30;

const templates = table<Template>('summaryTemplates');

function ownTemplates(service: Service, uid: string): Template[] {
  return [...templates(service).values()].filter((template) => template.uid === uid && !findPreset(template.id));
}

function findPreset(id: string): Preset | undefined {
  return PRESETS.find((preset) => preset.id === id);
}

/**
 * Without a preset the record is a custom one. A preset counts as overridden from version 2 on,
 * because its built-in text is version 1 and the first wording is stored as 2.
 */
function recordOf({ id, label, description, version }: Omit<Template, 'uid'>, preset?: Preset) {
  return {
    id,
    label,
    description,
    pattern: description,
    version,
    type: 'fixed',
    placeholders: [],
    icon: preset?.icon ?? 'FileText',
    is_custom: !preset,
    is_overridden: Boolean(preset) && version > 1,
  };
}

/** A preset in the user's own wording if they have one. */
function presetRecord(service: Service, uid: string, preset: Preset, language: Language) {
  const [label, description] = preset.texts[language];
  const own = templates(service).get(rowKey(uid, preset.id));
  // A stored wording is used as it is, whatever the language of the request. Only the built-in
  // text follows the language.
  return recordOf(own ?? { id: preset.id, label, description, version: 1 }, preset);
}

function presetIn({ param }: Call): Preset {
  const preset = findPreset(param('id'));
  if (!preset) throw noSuchTemplate();
  return preset;
}

/** Stores the wording of the request, as one more version of what was there. */
function write({ service, uid, body }: Call, id: string, version: number): Template {
  // Blanks around the texts are not stored.
  const [label, description] = [body.text('label', 100).trim(), body.text('description', 2000).trim()];
  const template = { id, uid, label, description, version };
  templates(service).set(rowKey(uid, id), template);
  return template;
}

/**
 * The caller's uid is part of the key, so somebody else's template is answered like a missing one.
 * A reworded preset is refused too, as it has routes of its own.
 */
function ownTemplateIn({ service, uid, param }: Call): Template {
  const template = templates(service).get(rowKey(uid, param('id')));
  if (!template || findPreset(template.id)) throw noSuchTemplate();
  return template;
}

const noSuchTemplate = () => refusal(RefusalCode.notFound, '模板不存在', 'This template does not exist.');

export function templateRoutes(api: SummaryApi): void {
  api.get('summary-templates', ({ service, uid, http }) => ({
    templates: [
      ...PRESETS.map((preset) => presetRecord(service, uid, preset, languageOf(http))),
      ...ownTemplates(service, uid).map((template) => recordOf(template)),
    ],
    custom_template_limit: MAX_OWN_TEMPLATES,
  }));

  api.post('summary-templates/my', (call) => {
    // Checked before writing: with 29 the thirtieth is still stored, with 30 the call is refused.
    if (ownTemplates(call.service, call.uid).length >= MAX_OWN_TEMPLATES)
      throw refusal(RefusalCode.invalid, '自定义模板数量已达上限', 'You cannot have more templates of your own.');
    return { template: recordOf(write(call, randomId(), 1)) };
  });
  api.put('summary-templates/my/:id', (call) => {
    // Looked up first, so an unknown id is refused instead of creating a template, and the version
    // goes on from the stored one.
    const { id, version } = ownTemplateIn(call);
    return { template: recordOf(write(call, id, version + 1)) };
  });
  api.delete('summary-templates/my/:id', (call) => {
    const { service, uid } = call;
    templates(service).delete(rowKey(uid, ownTemplateIn(call).id));
  });

  api.put('summary-templates/:id/my', (call) => {
    const preset = presetIn(call);
    // Gives 1 while the preset is untouched, so the first wording becomes version 2, the next 3.
    // After a reset it begins at 2 again.
    const { version } = presetRecord(call.service, call.uid, preset, languageOf(call.http));
    return { template: recordOf(write(call, preset.id, version + 1), preset) };
  });
  api.delete('summary-templates/:id/my', (call) => {
    const { service, uid, http } = call;
    const preset = presetIn(call);
    templates(service).delete(rowKey(uid, preset.id));
    // Read after the deletion, so it finds no wording and returns the built-in text with version
    // 1.
    return { template: presetRecord(service, uid, preset, languageOf(http)) };
  });
}
