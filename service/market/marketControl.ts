/*
 * Adds control routes that put the market into a state a test needs: one fills it with any number
 * of plugins, listed or waiting for review, and the other switches skein on or off. The fill
 * checks its input before it creates anything, so a refused call leaves no plugins behind.
 */
import { invalid } from '../domain/Refusal';
import { getUser } from '../domain/users';
import type { Api } from '../http/api';
import { choiceIn } from '../http/requestParts';
import { nextNumber } from '../store/table';
import { SKILL_MD, textFile } from './attachments';
import { CATEGORIES } from './catalogue';
import { PLUGIN_TYPES } from './plugins';
import { addPlugin, submitSample } from './sample/samplePlugins';
import { switchSkein } from './skein/skein';

const MAX_COUNT = 10_000;

export function marketControlRoutes(api: Api): void {
  api.site.post('__control/market/fill', ({ service, body }) => {
    const type = choiceIn(body, 'type', PLUGIN_TYPES);
    const ownerUid = getUser(service, body.text('owner')).uid;
    const length = body.count('count');
    const isPending = body.optionalText('state') === 'pending';
    if (length > MAX_COUNT) throw invalid('count');

    // Takes the first category of the type, so filled experts all land in "expert-travel".
    const categoryId = CATEGORIES.find((category) => category.type === type)?.id;
    const ids = Array.from({ length }, () => {
      // The number comes from a counter and not from the position in the array, which would give a
      // second fill the same ids.
      const number = nextNumber(service, 'filledPlugin');
      const [id, name, summary] = [`filled-${number}`, `Filled ${number}`, `Number ${number} of many.`];
      const files = [textFile(SKILL_MD, `---\nname: ${id}\n---\n\n${summary}\n`)];
      const listing = isPending ? 'draft' : 'published';
      const plugin = addPlugin(service, {
        type,
        id,
        name,
        summary,
        files,
        ownerUid,
        categoryId,
        listing,
        tags: ['filled'],
      });
      // A plugin to be reviewed is added as a draft first, since the request is made for a plugin
      // that exists.
      if (isPending) submitSample(service, plugin, { hours: 0 });
      return id;
    });
    return { ids };
  });

  // Only an explicit 0 switches it off; a call without the flag switches it on.
  api.site.post('__control/skein', ({ service, body }) => switchSkein(service, body.optionalFlag('on') !== 0));
}
