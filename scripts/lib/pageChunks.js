import { join } from 'node:path';
import { root } from './run.js';

const page = join(root, 'page/');

const MAIN_WINDOW = [`${page}app/gate/MainWindow.tsx`, `${page}app/gate/SessionWork.tsx`];
/** The main window fetches these ahead, once the list of chats stands. */
const CONVERSATION = `${page}base/conversationCode.ts`;
const PANELS = [
  `${page}settings/SettingsPage.tsx`,
  `${page}app/me/MeInfoModal.tsx`,
  `${page}base/forward/ConversationSelect.tsx`,
  `${page}search/global/GlobalSearch.tsx`,
  `${page}search/channel/ChannelSearchPanel.tsx`,
  `${page}contacts/groupCreate/GroupCreateDialog.tsx`,
  `${page}chat/threads/ThreadPanel.tsx`,
];

/**
 * What every session needs, piece by piece: all that the entries import, or only what their part in `floor` imports. A
 * dialog of the sign-in page shares the framework's controls with the main window, and nothing else.
 */
const PIECES = [
  { name: 'controls', entries: MAIN_WINDOW, floor: 'framework/' },
  { name: 'MainWindow', entries: MAIN_WINDOW },
  { name: 'readText', entries: [`${page}messages/markdown/reading/readText.ts`] },
  { name: 'sessionCode', entries: [`${page}base/sessionCode.ts`] },
  { name: 'moreControls', entries: [CONVERSATION, ...PANELS], floor: 'framework/' },
  { name: 'panels', entries: PANELS },
  { name: 'conversationCode', entries: [CONVERSATION] },
];

/** The dictionaries that the sign-in page shows. The others come together, beside the main window. */
const SIGN_IN_TEXTS = /\/(app\/texts|login\/texts|base\.signIn)\//;

/** @typedef {import('vite').Rolldown.ChunkingContext} Context */

/**
 * How the page's modules are put into files. Left alone, the bundler makes one of every set of modules that the same
 * screens share: more than a hundred for the main window, most of them smaller than their request.
 *
 * Each group takes what is left of a whole tree of imports, so it needs only groups before it. That keeps the files
 * from needing each other in a circle, and the modules in the order in which they import each other.
 * @returns {import('vite').Rolldown.CodeSplittingGroup[]}
 */
export function pageChunks() {
  return [
    { name: 'start', tags: ['$initial'], priority: 9 },
    { debugName: 'texts', name: textsName, test: /\/(zh-CN|en-US)\.ts$/, priority: 8 },
    ...PIECES.map(({ name, entries, floor = '' }, index) => {
      /** @type {Set<string> | undefined} */
      let members;
      return {
        debugName: name,
        /** @type {(id: string, context: Context) => string | null} */
        name(id, context) {
          members ??= importedBy([...importedBy(entries, context)].filter(startsWith(page + floor)), context);
          return members.has(id) ? name : null;
        },
        priority: 7 - index,
      };
    }),
  ];
}

/** @param {string} id */
function textsName(id) {
  const locale = id.slice(-'zh-CN.ts'.length, -'.ts'.length);
  return SIGN_IN_TEXTS.test(id) ? locale : `${locale}-late`;
}

/** @param {string} start */
const startsWith = (start) => (/** @type {string} */ id) => id.startsWith(start);

/**
 * These modules with all that they import, near and far.
 * @param {string[]} ids
 * @param {Context} context
 */
function importedBy(ids, context) {
  const found = new Set(ids);
  // A set also goes through what is added on the way.
  for (const id of found) for (const imported of context.getModuleInfo(id)?.importedIds ?? []) found.add(imported);
  return found;
}
