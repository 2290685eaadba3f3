/*
 * Checks how records of the service become the views' records, above all with fields that are
 * missing, malformed or unknown. The cases cover skills with their tags and packages, parse
 * results, review states and the labels of states. They fix the fallback values, so a changed
 * default shows up here.
 */
import { afterEach, expect, it } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import type { MarketPlugin } from './plugins';
import { deriveSkillReviewState, mapListingResult, type ReviewRequest } from './reviews';
import { mapParseStatus, mapSkill, mapSkillDetail, normalizeTags } from './skills';
import {
  displayStatusLabel,
  isSpaceReviewerRole,
  reviewStatusLabel,
  reviewStatusTone,
  visibilityLabel,
} from './vocabulary';

afterEach(resetApp);

it('reads a skill whatever is missing or unknown', () => {
  // Unknown values fall back one by one: the visibility to private, the narrowest reading, and the
  // listing state to undefined. The icon serves as address because `icon_url` is missing.
  const odd = { plugin_id: 'a', plugin_name: 'Demo', visibility: 'team', listing_state: 'archived', icon: 'i' };
  expect(mapSkill({ ...odd, manifest_json: null })).toMatchObject({
    name: 'Demo',
    visibility: 'private',
    version: '1.0.0',
    iconUrl: 'i',
    listingState: undefined,
    tags: [],
  });
  // A listing result must have a state, so here the unknown one becomes draft. The empty review id
  // is left out altogether.
  expect(mapListingResult({ plugin_id: 'a', listing_state: 'archived', review_id: '' })).toEqual({
    pluginId: 'a',
    listingState: 'draft',
    displayStatus: 'draft',
  });
});

// A list keeps only its texts. A text is read as JSON if it holds a list: '7' parses, but to a
// number, so it stays one tag. Blank text and a bare number give none.
it.each([
  [
    ['a', 1, 'b'],
    ['a', 'b'],
  ],
  ['["a","b"]', ['a', 'b']],
  [' data ', ['data']],
  ['7', ['7']],
  [' ', []],
  [7, []],
])('reads the tags %j', (value, tags) => {
  expect(normalizeTags(value)).toEqual(tags);
});

// The package is described by the reference, by the stored archive, or by the files themselves. In
// the last case the name comes from the manifest, demo.zip, and the size is the sum, 2 + 2 = 4.
// SKILL.md alone is no package, so name and size are empty.
it.each<[string, MarketPlugin['plugin_json'], object]>([
  [
    'an archive without a reference',
    {
      attachments: [
        { path: 'SKILL.md', content_type: 'raw', raw_content: '# Hi' },
        { path: 'skill/package.zip', content_type: 'storage', storage_uri: 's3://1', content_size: 2048 },
      ],
    },
    { readmeContent: '# Hi', fileName: 'skill.zip', fileUrl: 's3://1', fileSize: 2048 },
  ],
  [
    'a reference',
    {
      attachments: [
        { path: 'skill/ref.json', content_type: 'raw', raw_content: '{"file_name":"a.zip","file_size":5}' },
      ],
    },
    { fileName: 'a.zip', fileSize: 5 },
  ],
  ['nothing but SKILL.md', { attachments: [{ path: 'SKILL.md', content_type: 'raw' }] }, { fileName: '', fileSize: 0 }],
  [
    'its files',
    { attachments: ['SKILL.md', 'run.py'].map((path) => ({ path, content_type: 'raw', content_size: 2 })) },
    { fileName: 'demo.zip', fileSize: 4 },
  ],
])('finds the package in %s', (_case, plugin_json, expected) => {
  expect(mapSkillDetail({ plugin_id: 'a', manifest_json: { name: 'demo' }, plugin_json })).toMatchObject(expected);
});

it('tells a version that the package has from one that it lacks', () => {
  // Both may show 1.0.0, so only `hasOwnVersion` tells a real version from the default.
  const versionOf = (version?: string) => mapParseStatus({ status: 'success', result: { name: 'a', version } }).result;
  expect(versionOf('2.0.0')).toMatchObject({ version: '2.0.0', hasOwnVersion: true });
  expect(versionOf()).toMatchObject({ version: '1.0.0', hasOwnVersion: false });
});

it('shows the rejection of a plugin only while no new request is open', () => {
  // The cast is enough because the function reads just the plugin id and the status. The ids serve
  // to recognize the requests.
  const request = (pluginId: string, status: string, id: string) => ({ pluginId, status, id }) as ReviewRequest;
  const states = deriveSkillReviewState([
    request('a', 'rejected', '1'),
    request('a', 'pending', '2'),
    request('b', 'rejected', '3'),
    request('b', 'approved', '4'),
    request('b', 'rejected', '5'),
  ]);
  // Plugin a loses its rejection to the pending request. Plugin b keeps '3', the first in the
  // list: neither the approval nor the later rejection '5' replaces it.
  expect([...states].map(([id, { pending, rejected }]) => [id, pending?.id, rejected?.id])).toEqual([
    ['a', '2', undefined],
    ['b', undefined, '3'],
  ]);
});

it('names states, and shows an unknown one as it came', () => {
  expect(['canceled', 'rejected', 'odd'].map(reviewStatusLabel)).toEqual(['Withdrawn', 'Rejected', 'odd']);
  expect([reviewStatusTone('canceled'), displayStatusLabel('odd'), visibilityLabel('public')]).toEqual([
    'draft',
    'odd',
    'Everyone',
  ]);
  // A missing role counts as no reviewer.
  expect([0, 1, 2, undefined].map(isSpaceReviewerRole)).toEqual([false, true, true, false]);
});
