/** Plain marks in the text's colour, each in a square of 24 units. */
const APPLE =
  'M15.6 2c.1 1.2-.3 2.3-1 3.1-.7.9-1.8 1.5-2.9 1.4-.1-1.1.4-2.3 1-3 .8-.9 2-1.5 2.9-1.5ZM19.3 8.8c-2.6 1.6-2.3 5.6.7 6.9-.8 2.3-2.8 6.2-4.9 6.2-1.3 0-1.7-.8-3.1-.8s-2 .8-3.1.8C6.6 21.9 3.8 17 3.8 13c0-3.9 2.5-6 4.8-6 1.4 0 2.6.9 3.4.9S14.1 6.9 15.7 7c1.3 0 2.8.6 3.6 1.8Z';

/**
 * Path data by resource, with one drawing shared by iphone and macos. Coordinates must stay within
 * 0 to 24, the viewBox below: the windows squares, for instance, run from 3 to 11.5 and from 12.5
 * to 21, which leaves a gap of one unit.
 */
const PATHS = {
  windows: 'M3 3h8.5v8.5H3ZM12.5 3H21v8.5h-8.5ZM3 12.5h8.5V21H3ZM12.5 12.5H21V21h-8.5Z',
  android:
    'M1.5 18.5a10.5 10.5 0 0 1 5.1-8.3L4.8 7l1-.6 1.9 3.3a10.5 10.5 0 0 1 8.6 0l1.9-3.3 1 .6-1.8 3.2a10.5 10.5 0 0 1 5.1 8.3ZM7.3 13.7a1 1 0 1 0 0 2 1 1 0 0 0 0-2Zm9.4 0a1 1 0 1 0 0 2 1 1 0 0 0 0-2Z',
  iphone: APPLE,
  macos: APPLE,
  chrome:
    'M12 8.4a3.6 3.6 0 1 0 0 7.2 3.6 3.6 0 0 0 0-7.2ZM12 2a10 10 0 0 1 8.8 5.2H12a4.8 4.8 0 0 0-4.6 3.5L4.3 5.6A10 10 0 0 1 12 2Zm9.3 6.4A10 10 0 0 1 11.8 22l4.4-7.6a4.8 4.8 0 0 0-1-6ZM10.5 21.9A10 10 0 0 1 3.5 6.7l4.3 7.7a4.8 4.8 0 0 0 5.7 2.2Z',
  openclaw:
    'M11 2C6 3.5 3 7.5 3 12c0 3.3 2.2 6 5.5 7.2V22h7v-2.8C18.8 18 21 15.3 21 12c0-2.8-1.5-5.2-4-6.5.3 3.7-1.5 6.5-5 8-2-3.3-2.3-7.3-1-11.5Z',
};

/**
 * Taken from the keys, so a new path is accepted as an id without a second list to keep in step.
 */
export type ResourceId = keyof typeof PATHS;

/**
 * The even-odd rule turns a shape inside another into a hole, such as the two small circles in the
 * android mark. The icon is hidden from screen readers, so the name has to stand in text beside
 * it.
 */
export function ResourceBrandIcon({ id }: { id: ResourceId }) {
  return (
    <svg className="vz-resource__icon" viewBox="0 0 24 24" aria-hidden="true">
      <path d={PATHS[id]} fill="currentColor" fillRule="evenodd" />
    </svg>
  );
}
