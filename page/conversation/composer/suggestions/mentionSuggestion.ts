import Mention from '@tiptap/extension-mention';
import { Zoz } from '@/framework/analytics/zoz';
import { resolveExternalForViewer } from '@/framework/people/external';
import { buildMentionDropdownItems, type MentionDropdownItem } from '@/im/message/mentionPicker';
import { textOf } from '@/imClient/contents';
import type { Subscriber } from '@/imClient/records';
import type { SuggestionList } from './suggestionList';
import { renderInto } from './suggestionRenderer';

interface Audience {
  members(): readonly Subscriber[];
  awaitsMembers(): boolean;
  includeBroadcastMentions: boolean;
}

/** The mention node, and the list that an at sign opens anywhere in a line: Chinese has no blank before it. */
export function createMentionExtension(
  list: SuggestionList<MentionDropdownItem>,
  { members, awaitsMembers, includeBroadcastMentions }: Audience,
) {
  return Mention.configure({
    HTMLAttributes: { class: 'vz-composer__mention', dir: 'auto' },
    suggestion: {
      allowedPrefixes: null,
      shouldShow: ({ query }) => !/^\d+$/.test(query),
      render: renderInto(list, {
        // A mail address or the end of a sentence is nobody's name, nor is a sentence that goes on behind one in Chinese.
        awaitsItems: (query) => awaitsMembers() && !/\p{Po}|\p{Script=Han}{5}/u.test(query),
        itemsFor: (query) =>
          buildMentionDropdownItems({
            query,
            members: members(),
            externalResolver: originOf,
            includeBroadcastMentions,
          }),
        choose({ uid, name, isBot }) {
          if (isBot) Zoz.shared.track('input_mention_ai_selected');
          return { id: uid, label: name };
        },
        steps: { ArrowUp: -1, ArrowDown: 1 },
        onOpened: () => Zoz.shared.track('input_mention_opened'),
      }),
    },
  });
}

function originOf({ orgData }: Subscriber) {
  return resolveExternalForViewer({
    homeSpaceId: textOf(orgData?.home_space_id),
    homeSpaceName: textOf(orgData?.home_space_name),
    isExternalLegacy: Number(orgData?.is_external),
    sourceSpaceNameLegacy: textOf(orgData?.source_space_name),
  });
}
