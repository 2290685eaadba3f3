// Each adapter reads the body that one outside service usually sends, and makes a message of it.
import { isJsonObject } from '@/imClient/frames';
import { forbidden, invalid, type Language } from '../domain/Refusal';
import { isSameSecret } from '../domain/secrets';
import type { OpenCall } from '../http/api';
import type { Fields } from '../http/Fields';
import { ContentType, textOf } from '../im/protocol';
import type { Payload } from '../store/MessageLog';

/**
 * Shared by gitLabEvent, which checks this header, and pushUrlFields, which tells a new webhook's
 * owner to have it sent, so both name the same one.
 */
const GITLAB_TOKEN_HEADER = 'X-Gitlab-Token';

/**
 * Keyed by the last segment of the push address: push looks the adapter up here, and pushUrlFields
 * makes one address for each key. An entry added here is therefore reachable and announced at
 * once.
 */
export const ADAPTERS = new Map<string, (call: OpenCall) => Payload>([
  ['native', ({ body }) => (body.has('card') ? nativeCard(body) : text(body.text('content')))],
  ['github', gitHubEvent],
  ['gitlab', gitLabEvent],
  ['wecom', ({ body }) => text(at(body, 'text.content', 'markdown.content'), 'text.content')],
  ['feishu', ({ body }) => text(at(body, 'content.text', 'card.header.title.content'), 'content.text')],
  ['multica', multicaEvent],
]);

/**
 * The content that comes along with a card is optional and serves as its plain text. A card
 * without a version gets an empty card_version rather than a refusal.
 */
function nativeCard(body: Fields): Payload {
  return {
    type: ContentType.interactiveCard,
    card: body.record('card'),
    plain: body.optionalText('content') ?? '',
    card_version: at(body, 'card.version'),
    profile: body.optionalText('profile') ?? 'zuno/v1',
    render_profile: body.optionalText('render_profile'),
  };
}

function gitHubEvent({ body, http }: OpenCall): Payload {
  const event = http.req.header('x-github-event');
  // GitHub names the event in this header and not in the body, so without it the line couldn't say
  // what happened.
  if (!event) throw invalid('X-GitHub-Event');
  return line(
    at(body, 'repository.full_name'),
    at(body, 'sender.login', 'pusher.name'),
    [event, at(body, 'action', 'ref')],
    at(body, 'pull_request.title', 'issue.title', 'head_commit.message', 'zen'),
  );
}

function gitLabEvent({ body, http, param }: OpenCall): Payload {
  // The token in the address has been checked by push already; GitLab must repeat it in its
  // header. A missing header counts as an empty text and is refused with 403.
  if (!isSameSecret(http.req.header(GITLAB_TOKEN_HEADER) ?? '', param('token'))) throw forbidden();
  return line(
    at(body, 'project.path_with_namespace'),
    at(body, 'user_name', 'user.name'),
    [body.text('object_kind'), at(body, 'object_attributes.action', 'ref')],
    at(body, 'object_attributes.title'),
  );
}

function multicaEvent({ body }: OpenCall): Payload {
  return line(
    at(body, 'issue.identifier'),
    at(body, 'actor.name'),
    [body.text('event'), at(body, 'issue.status')],
    at(body, 'issue.title'),
  );
}

/** "acme/trail · ann · push refs/heads/main · Mend the map", without what the event doesn't tell. */
function line(place: string, who: string, event: string[], subject: string): Payload {
  // Trimming comes first, so that a leading line break doesn't leave an empty first line. A commit
  // message "Mend\n\nAt length" becomes "Mend", and an event without an action loses the space
  // that join put behind it.
  const parts = [place, who, event.join(' '), subject].map((part) => part.trim().split('\n', 1)[0]);
  return text(parts.filter(Boolean).join(' · '));
}

function text(content: string, field = 'content'): Payload {
  // The field is the path named in the refusal, so a WeCom body without text is told that
  // text.content is wrong. The content itself goes out untrimmed.
  if (!content.trim()) throw invalid(field);
  return { type: ContentType.text, content };
}

/** The text at the first of the dotted paths that has one. */
function at(body: Fields, ...paths: string[]): string {
  // A step into something that isn't an object gives undefined, so a missing branch ends the walk
  // without throwing.
  const follow = (path: string) =>
    path.split('.').reduce<unknown>((value, key) => (isJsonObject(value) ? value[key] : undefined), body.all);
  // An empty text counts as missing and lets the next path have its turn; if none has a text, the
  // result is ''.
  return paths.map((path) => textOf(follow(path))).find(Boolean) ?? '';
}

const GITLAB_EXAMPLE = {
  'en-US': {
    title: 'GitLab project events',
    description: 'Pushes, merge requests and issues of one project.',
    steps: [
      'Open the project’s Settings → Webhooks',
      'Enter the URL and the secret token',
      'Choose the events and save',
    ],
  },
  'zh-CN': {
    title: 'GitLab 项目事件',
    description: '一个项目的推送、合并请求和议题。',
    steps: ['打开项目的 Settings → Webhooks', '填入地址和 Secret token', '勾选事件并保存'],
  },
};

/** What a client is told once, when a token is new. */
export function pushUrlFields(id: string, token: string, language: Language) {
  const url = `/v1/incoming-webhooks/${id}/${token}`;
  // The native address has no adapter segment, because push falls back to native without one. For
  // id w1 and token t1 the GitLab address is /v1/incoming-webhooks/w1/t1/gitlab.
  const urls = Object.fromEntries([...ADAPTERS.keys()].map((key) => [key, key === 'native' ? url : `${url}/${key}`]));
  const auth = { type: 'url_token_and_header', header: GITLAB_TOKEN_HEADER, value_source: 'token' };
  const gitLab = { key: 'gitlab', url: urls.gitlab, content_type: 'application/json', auth };
  return { url, urls, token, adapter_examples: [{ ...gitLab, ...GITLAB_EXAMPLE[language] }] };
}
