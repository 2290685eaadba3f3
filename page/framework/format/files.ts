/** In lower case, without the dot. The name wins over the field, which the sender may have left out or got wrong. */
export function getExtension(extension = '', name = ''): string {
  const dot = name.lastIndexOf('.');
  return (dot > 0 && dot < name.length - 1 ? name.slice(dot + 1) : extension).toLowerCase();
}
