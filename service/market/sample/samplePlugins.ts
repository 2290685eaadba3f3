/*
 * Turns short descriptions into stored plugins, and gives some of them a review history. addPlugin
 * fills in defaults and writes to the table directly, without a review. submitSample goes through
 * the same submitVersion and reject as real requests, then moves their times into the past. Ages
 * are hours before now, so the samples look equally old whenever they are loaded.
 */
import { isoTime, nowInSeconds } from '../../domain/time';
import { SAMPLE_SPACES } from '../../sample/sampleIds';
import type { Service } from '../../service';
import { type Attachment, textFile } from '../attachments';
import { type NewPlugin, newPlugin } from '../pluginChanges';
import { type Plugin, plugins, type Viewer } from '../plugins';
import { reject, submitVersion } from '../reviews';

const HOUR = 3600;

export const hoursAgo = (hours: number) => isoTime(nowInSeconds() - hours * HOUR);

export const jsonFile = (path: string, value: unknown) => textFile(path, JSON.stringify(value), 'application/json');

/** Official plugins belong to no space and nobody. */
export const OFFICIAL = { spaceId: '', ownerUid: '', visibility: 'system' } as const;

export type SamplePlugin = Omit<NewPlugin, 'spaceId'> & {
  id: string;
  spaceId?: string;
  summary: string;
  files: Attachment[];
  /** When it was last changed. */
  hours?: number;
};

/** Listed in Acme, unless the sample says otherwise. */
export function addPlugin(service: Service, sample: SamplePlugin): Plugin {
  const { summary, files, hours = 0, ...fields } = sample;
  const time = hoursAgo(hours);
  const { id, type, name, tags = [], ownerUid } = fields;
  // The sample's own fields are spread last, so they win over these defaults.
  const plugin = newPlugin({
    spaceId: SAMPLE_SPACES.acme,
    visibility: 'space',
    listing: 'published',
    changelog: 'First release.',
    manifestJson: {
      $schema: 'crewhall-plugin-manifest-2.0.json',
      plugin_name: name,
      plugin_type: type,
      name: id,
      description: summary,
      labels: tags,
      examples: [],
    },
    pluginJson: { $schema: 'crewhall-plugin-package-2.0.json', attachments: files },
    createdAt: time,
    updatedAt: time,
    ...fields,
  });
  const { version, changelog } = plugin;
  // A sample that brings its own versions keeps them, and a draft gets no entry.
  if (plugin.listing === 'published' && !plugin.versions.length)
    plugin.versions = [{ version, changelog, createdBy: ownerUid, createdAt: time }];
  plugins(service).set(plugin.id, plugin);
  return plugin;
}

export function inAcme(service: Service, uid: string): Viewer {
  return { service, uid, spaceId: SAMPLE_SPACES.acme, origin: '' };
}

/** Puts a plugin up for review so many hours ago; with a reason, Bo has rejected it an hour later. */
export function submitSample(
  service: Service,
  plugin: Plugin,
  { hours, rejectedFor, ...wanted }: { hours: number; rejectedFor?: string; version?: string; changelog?: string },
): void {
  // Whatever is passed in wins, and the plugin supplies the rest: 'weekly-report' is submitted as
  // 2.1.0 although the plugin is at 2.0.3.
  const { version, changelog } = { ...plugin, ...wanted };
  const owner = inAcme(service, plugin.ownerUid);
  const review = submitVersion(owner, plugin, { version, changelog, content: plugin });
  // submitVersion stamps the present time, and reject does so too, so each time can only be set
  // back after its call.
  review.submittedAt = hoursAgo(hours);
  if (rejectedFor === undefined) return;
  reject(inAcme(service, 'bo'), review.id, rejectedFor);
  review.reviewedAt = hoursAgo(hours - 1);
}
