/**
 * Gathers an element's data attributes as event properties, with their values left as strings;
 * `data-track-view` is skipped because it names an exposure event rather than a property.
 */
const PROPERTY_PREFIX = 'data-track-';

/** The event properties that an element carries: `data-track-channel-type` gives `channel_type`. */
export function collectDatasetProps(element: Element): Record<string, string> {
  const props: Record<string, string> = {};
  for (const { name, value } of element.attributes) {
    if (name === 'data-object-id') props.object_id = value;
    else if (name.startsWith(PROPERTY_PREFIX) && name !== PROPERTY_PREFIX && name !== 'data-track-view') {
      props[name.slice(PROPERTY_PREFIX.length).replaceAll('-', '_')] = value;
    }
  }
  return props;
}
