/*
 * Serves the plugin catalogue: lists, details, downloads, view counts, saving, importing and
 * deleting. Reads reach what the market offers the caller and the caller's own plugins; writes
 * reach only the caller's own. Upsert and import follow the same order: find the plugin to edit,
 * build its content, save both, and answer with the full record.
 */
import { invalid } from '../domain/Refusal';
import type { Call, RouteSet } from '../http/api';
import { Fields } from '../http/Fields';
import { choiceIn } from '../http/requestParts';
import { SKILL_MD, textIn } from './attachments';
import { listCategories, listTags, pageOfList, searchPlugins } from './catalogue';
import { deletePlugin, pluginToEdit, savePlugin } from './pluginChanges';
import { getPlugin, PLUGIN_TYPES, type Plugin, viewerOf } from './plugins';
import { pluginDetail, pluginRecord, relationRecord, versionRecords } from './records';
import { unknownPlugin } from './refusals';
import { contentIn, importedContent } from './requestedContent';
import { downloadPlugin } from './skills/download';

/**
 * Takes the id from the query, so it suits the GET routes only. A plugin that is hidden from the
 * caller gets the same refusal as one that doesn't exist.
 */
const pluginIn = (call: Call): Plugin => getPlugin(viewerOf(call), call.query.text('plugin_id'));

export function pluginRoutes(market: RouteSet): void {
  market.get('plugin_categories', (call) => ({ data: listCategories(viewerOf(call), call.query) }));
  market.get('plugin_tags', (call) => ({ data: listTags(viewerOf(call), call.query) }));
  market.get('plugins', (call) => {
    const viewer = viewerOf(call);
    return pageOfList(searchPlugins(viewer, call.query), call.query, (plugin) => pluginRecord(viewer, plugin));
  });

  market.get('plugins/detail', (call) => {
    const plugin = pluginIn(call);
    const relations = call.query.optionalFlag('include_relations') ? plugin.relations.map(relationRecord) : undefined;
    return { data: { plugin: pluginDetail(viewerOf(call), plugin), relations } };
  });
  market.get('plugins/skill_md', (call) => {
    const content = textIn(pluginIn(call), SKILL_MD);
    // Only undefined counts as missing; an empty text is still answered as content.
    if (content === undefined) throw unknownPlugin();
    return { data: { content } };
  });
  market.get('plugins/versions', (call) => ({ data: versionRecords(pluginIn(call)) }));
  market.get('plugins/download', (call) => downloadPlugin(call, pluginIn(call)));

  market.post('metrics/track', (call) => {
    if (call.body.text('event_type') !== 'view') throw invalid('event_type');
    // Adds to the stored object itself. The owner's views of an unlisted plugin count too, since
    // `getPlugin` finds it for the owner.
    getPlugin(viewerOf(call), call.body.text('resource_id')).views++;
    return { data: null };
  });

  market.post('plugins/upsert', (call) => {
    const viewer = viewerOf(call);
    const fields = new Fields(call.body.record('plugin'));
    const edited = fields.has('plugin_id') ? pluginToEdit(viewer, fields.text('plugin_id')) : undefined;
    // The relations come from the body beside `plugin`, the rest from inside it. A new plugin has
    // nothing stored, so empty content fills what is left out.
    const content = contentIn(fields, call.body, edited ?? { manifestJson: {}, pluginJson: {}, relations: [] });
    // An edited plugin keeps its type; a `plugin_type` sent with it isn't even read.
    const type = edited?.type ?? choiceIn(fields, 'plugin_type', PLUGIN_TYPES);
    const plugin = savePlugin(viewer, fields, { edited, type, content });
    return { data: { plugin: pluginDetail(viewer, plugin) } };
  });
  market.post('plugins/import', (call) => {
    const { body } = call;
    const viewer = viewerOf(call);
    const edited = body.has('plugin_id') ? pluginToEdit(viewer, body.text('plugin_id')) : undefined;
    const content = importedContent(call, edited);
    // The fields lie at the top of the body here, not under `plugin` as in an upsert. The fixed
    // type suits edits as well, because `importedContent` has already refused an edited plugin of
    // another type.
    const plugin = savePlugin(viewer, body, { edited, type: 'skill', content });
    return { data: { plugin: pluginDetail(viewer, plugin) } };
  });
  market.post('plugins/delete', (call) => {
    deletePlugin(viewerOf(call), call.body.text('plugin_id'));
    return { data: null };
  });
}
