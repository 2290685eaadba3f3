// What a user copies to add a connector to their own agent: a prompt or an entry for its configuration. Secrets are
// replaced by markers that say what to fill in.
import { type Mask, redactArgs, redactText, redactUrlDeep } from '../../redaction';
import { isSecretKey } from '../../rules/secrets';
import { slugifyServerName } from '../../rules/slug';
import type { McpQuickStart } from '../records';
import { isRemote } from '../transport';

export type SnippetKind = 'prompt' | 'json';

/** The same in every language, so that an agent and the dialog's hint can name it. */
const marker: Mask = (name) => `<把这里换成你的 ${name || 'value'}>`;
const MARKER = /(<把这里换成你的 [^<>]+>)/;

/** Cuts a snippet into its texts and, at every odd place, the markers between them. */
export const splitAtMarkers = (snippet: string): string[] => snippet.split(MARKER);

export function buildSnippet(kind: SnippetKind, quickStart: McpQuickStart): string {
  return kind === 'json' ? buildJson(quickStart) : buildPrompt(quickStart);
}

function serverKey({ slug, serverName }: McpQuickStart): string {
  return slugifyServerName(slug?.trim() || serverName);
}

/** Headers or variables by name, with a marker in the place of everything that isn't for all eyes. */
function publicValues(values: Record<string, string> = {}, userSupplied: readonly string[] = []): [string, string][] {
  const isHidden = (name: string) => userSupplied.includes(name) || isSecretKey(name);
  return Object.entries(values).map(([name, value]) => [
    name,
    isHidden(name) ? marker(name) : redactText(value, marker),
  ]);
}

function buildJson(quickStart: McpQuickStart): string {
  const entry = isRemote(quickStart.transport) ? remoteEntry(quickStart) : localEntry(quickStart);
  return JSON.stringify({ mcpServers: { [serverKey(quickStart)]: entry } }, null, 2);
}

function remoteEntry({ transport, url = '', headers, headersUserSupplied }: McpQuickStart) {
  return {
    type: transport.replace('-', '_'),
    url: redactUrlDeep(url, marker),
    headers: toMembers(publicValues(headers, headersUserSupplied)),
  };
}

function localEntry({ command = DEFAULT_COMMAND, args = [], env, envUserSupplied }: McpQuickStart) {
  return { command, args: redactArgs(args, marker), env: toMembers(publicValues(env, envUserSupplied)) };
}

const DEFAULT_COMMAND = 'npx';

const toMembers = (values: [string, string][]) => (values.length > 0 ? Object.fromEntries(values) : undefined);

const PROMPT_TEXTS = {
  en: {
    remote: 'Please help me add an MCP server:',
    local: 'Please help me add a local (stdio) MCP server:',
    name: '- Name: ',
    transport: '- Transport: ',
    url: '- URL: ',
    command: '- Command: ',
    headers: 'Headers: ',
    env: 'Env: ',
    end: 'Add it to my MCP config and confirm the connection works.',
  },
  zh: {
    remote: '帮我接入一个 MCP server：',
    local: '帮我接入一个本地（stdio）MCP server：',
    name: '- 名称：',
    transport: '- 传输方式：',
    url: '- 地址：',
    command: '- 启动命令：',
    headers: '请求头：',
    env: '环境变量：',
    end: '请把它加到我的 MCP 配置里并确认连接可用。',
  },
};

function buildPrompt(quickStart: McpQuickStart): string {
  const texts = PROMPT_TEXTS[promptLocale()];
  const { transport, url = '', command = DEFAULT_COMMAND, args = [] } = quickStart;
  const headers = publicValues(quickStart.headers, quickStart.headersUserSupplied).map((pair) => pair.join(': '));
  const env = publicValues(quickStart.env, quickStart.envUserSupplied).map((pair) => pair.join('='));
  const name = texts.name + serverKey(quickStart);
  const lines = isRemote(transport)
    ? [
        texts.remote,
        name,
        texts.transport + transport,
        texts.url + redactUrlDeep(url, marker),
        headers.length > 0 && texts.headers + headers.join(', '),
      ]
    : [
        texts.local,
        name,
        texts.command + [shellCommand(command), ...redactArgs(args, marker).map(shellWord)].join(' '),
        env.length > 0 && texts.env + env.join(', '),
      ];
  return [...lines, texts.end]
    .filter((line) => line !== false)
    .map(onOneLine)
    .join('\n');
}

/** The agent's language is more likely the browser's than this client's own. */
function promptLocale(): 'zh' | 'en' {
  return globalThis.navigator?.language?.toLowerCase().startsWith('zh') ? 'zh' : 'en';
}

/** A publisher's value must not become an instruction of its own. */
const onOneLine = (line: string): string => line.replace(/[\n\r\v\f\u0085\u2028\u2029]+/g, ' ');

const SHELL_CHARACTERS = /[;&|<>()$`\\"'*?[\]#~!{}]/;

/** An argument that stays one argument when the line is pasted into a shell. */
function shellWord(text: string): string {
  return text === '' || /\s/.test(text) || SHELL_CHARACTERS.test(text) ? quoted(text) : text;
}

/** Blanks are left alone here, since some write the first arguments into the command. */
const shellCommand = (command: string): string => (SHELL_CHARACTERS.test(command) ? quoted(command) : command);

/** Placeholders are left for the shell to fill. */
function quoted(text: string): string {
  return `"${text.replace(/\$\{\w+\}|[\\"`$]/g, (found) => (found.length > 1 ? found : `\\${found}`))}"`;
}
