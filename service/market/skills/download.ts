import { strToU8, zipSync } from 'fflate';
import type { Call } from '../../http/api';
import { objectResponse } from '../../http/objectResponse';
import { attachmentsOf } from '../attachments';
import type { Plugin } from '../plugins';

/** The package as it was uploaded, or an archive of the texts of a plugin that came without one. */
export function downloadPlugin(call: Call, plugin: Plugin): Response {
  plugin.downloads++;
  const attachments = attachmentsOf(plugin);
  const headers = { 'content-disposition': 'attachment; filename="package.zip"' };
  const stored = attachments.find(({ path, storage_uri }) => path === 'skill/package.zip' && storage_uri);
  if (stored?.storage_uri) return objectResponse(call, stored.storage_uri, headers);
  const files = attachments.map(({ path, raw_content = '' }) => [path, strToU8(raw_content)]);
  return new Response(new Uint8Array(zipSync(Object.fromEntries(files))), {
    headers: { ...headers, 'content-type': 'application/zip' },
  });
}
