import { randomId } from '../domain/secrets';
import type { Call } from '../http/api';
import { Fields } from '../http/Fields';
import { checkAttachments } from './attachments';
import type { Content, Plugin, Relation } from './plugins';
import { invalidInput } from './refusals';
import { skillContent } from './skills/skillPackage';
import { getParsedSkill } from './skills/skillUploads';

/** What the body of an upsert or of a review request brings; what it leaves out stays as `stored`. */
export function contentIn(fields: Fields, relations: Fields, stored: Content): Content {
  const pluginJson = fields.has('plugin_json') ? fields.record('plugin_json') : stored.pluginJson;
  const manifestJson = fields.has('manifest_json') ? fields.record('manifest_json') : stored.manifestJson;
  checkAttachments(pluginJson);
  // Every page shows these as texts.
  for (const name of ['plugin_name', 'name', 'description']) new Fields(manifestJson).optionalText(name);
  return {
    manifestJson,
    pluginJson,
    relations: relations.has('relations') ? relations.items('relations').map(relationIn) : stored.relations,
  };
}

function relationIn(fields: Fields): Relation {
  return {
    id: fields.optionalText('relation_id') || randomId(),
    targetId: fields.text('target_plugin_id'),
    type: fields.text('relation_type'),
    sortOrder: fields.count('sort_order', 0),
    data: fields.has('data') ? fields.record('data') : undefined,
  };
}

/** The content of the package that the body names. A skill keeps its name through all its packages. */
export function importedContent({ service, uid, body }: Call, edited: Plugin | undefined) {
  const skill = getParsedSkill(service, uid, body.text('parse_task_id'));
  const name = edited?.manifestJson.name;
  if (edited && (edited.type !== 'skill' || name !== skill.name))
    throw invalidInput(`SKILL.md 中的 name 必须保持为 ${name}`, `The name in SKILL.md must remain ${name}.`);
  return skillContent(skill, skill.package, {
    displayName: body.optionalText('plugin_name') ?? edited?.name ?? skill.name,
    description: body.optionalText('description') ?? skill.description,
    tags: body.has('tags') ? body.texts('tags') : (edited?.tags ?? skill.tags),
  });
}
