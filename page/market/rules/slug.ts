const DEFAULT_SERVER_SLUG = 'mcp-server';

/** The name under which a server stands in a configuration. One without Latin letters or digits gets the default. */
export function slugifyServerName(name = ''): string {
  const slug = name
    .trim()
    .toLowerCase()
    .replace(/\s+/g, '-')
    .replace(/[^a-z0-9-]/g, '')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '');
  return slug || DEFAULT_SERVER_SLUG;
}
