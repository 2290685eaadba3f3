/** Joins the class names that apply: `classNames('vz-row', selected && 'vz-row--selected')`. */
export function classNames(...names: (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(' ');
}
