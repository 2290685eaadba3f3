// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the agents read these as placeholders
import { sanitizeShellId, sanitizeShellSpaceId } from '@/framework/format/shellSafe';
import type { ExpertKind } from '../experts/records';
import { apiBaseOrPlaceholder, NO_NARRATION, NO_NARRATION_OR_SEARCH, promptSteps } from './promptSteps';

/**
 * Both may be missing. The builders then write `<space-id>` and `<api-base-url>`, so the prompt is
 * still a whole text.
 */
interface PromptScope {
  spaceId?: string;
  apiBaseUrl?: string;
}

/** Has an agent publish an MCP server, whose configuration the user gives it, to the organization. */
export function getMcpBotPublishPrompt(scope: PromptScope = {}): string {
  // The id lands between backticks and in shell commands that the agent runs, so it must pass here
  // before any line is built: ' acme ' becomes acme, 'a;b' becomes `<space-id>`.
  const spaceId = sanitizeShellSpaceId(scope.spaceId);
  const apiBaseUrl = apiBaseOrPlaceholder(scope.apiBaseUrl);
  // Each element is one line, or several when a helper is spread. promptSteps brings steps 1 to 3,
  // which is why the numbering goes on at 4. The three-space indent keeps bullets and code blocks
  // inside step 4. Their order is the agent's order of work: category, probe, plugin.json, preview
  // with confirmation, saving, reading back.
  return [
    '使用 zuno-cli 内置的 `zuno-marketplace` Skill，将指定 MCP 服务器上架到 ZUNO Marketplace。',
    '',
    `- Space ID：\`${spaceId}\``,
    `- API 地址：\`${apiBaseUrl}\``,
    '- 可见范围：`space`',
    '',
    '如果当前消息没有 MCP 配置信息或路径，只回复：',
    '> 请提供要上架的 MCP 服务器信息（名称、传输方式 stdio/streamable-http/sse、URL 或启动命令、可选 headers / env），',
    '> 或提供一个 Agent 当前运行环境可访问的 MCP 配置文件路径。',
    '',
    NO_NARRATION_OR_SEARCH,
    '',
    ...promptSteps({ spaceId, apiBaseUrl, reading: reading('mcp.md') }),
    '4. 按 `mcp.md` 的 Create / Publish 流程完成上架：',
    ...categoryStep('connector'),
    '   - `streamable-http` 和 `sse`：先把 `transport`、`url` 以及可选的 `headers`、`env` 写入 `connection.json`，再运行以下命令；只有结果为 `is_ok=true` 时才继续。`stdio` 不做探测。',
    '',
    '     ```bash',
    '     zuno-cli marketplace mcp probe --data @connection.json --profile <profile>',
    '     ```',
    '',
    '   - 按 `mcp.md` 编写 `plugin.json`：`plugin_type: "connector"`，并包含完整的 `manifest_json` 和 `plugin_json`（后者的根目录下有 `mcp.json`）。',
    SECRET_PLACEHOLDERS,
    ...confirmationStep('发布预览', '确认上架', '创建、发布或提交审核'),
    '   - 确认后只使用 `mcp.md` 中统一的 `zuno-cli marketplace plugin ...` 命令保存、发布或提交审核。',
    `   - 上传图标时，${PRESIGNED_SECRETS}`,
    '   - 最后运行以下命令核对结果；不要使用旧的 connector 专用 create、get 或 category 命令。',
    '',
    '     ```bash',
    '     zuno-cli marketplace plugin get --plugin-id <plugin-id> --profile <profile>',
    '     ```',
    '',
    '以上 Space ID、API 地址和可见范围是本次操作的权威输入。',
  ].join('\n');
}

/** Has an agent connect a connector of the market to the runtime that it works in. */
export function buildMcpConnectPrompt({ mcpId, ...scope }: PromptScope & { mcpId: string }): string {
  const spaceId = sanitizeShellSpaceId(scope.spaceId);
  const apiBaseUrl = apiBaseOrPlaceholder(scope.apiBaseUrl);
  // There is no confirmation step here, as the agent publishes nothing, and no request for input
  // at the start, hence the shorter NO_NARRATION. The server id gets its own placeholder: 'a;b'
  // shows as `<mcp-id>`. Lines with `${KEY}` stand in single quotes, because a template literal
  // would try to evaluate it.
  return [
    '使用 zuno-cli 内置的 `zuno-marketplace` Skill，将指定 MCP 服务器接入当前 Agent runtime。',
    '',
    `- MCP ID：\`${sanitizeShellId(mcpId, '<mcp-id>')}\``,
    `- Space ID：\`${spaceId}\``,
    `- API 地址：\`${apiBaseUrl}\``,
    '',
    NO_NARRATION,
    '',
    ...promptSteps({ spaceId, apiBaseUrl, reading: reading('mcp.md') }),
    '4. 按 `mcp.md` 的 Install/Connect 流程，用 MCP ID 获取该服务器的目录条目和连接配置，并接入当前 Agent runtime。',
    '   - `env` 或 `headers` 的值是规范化占位符 `${KEY}` 时，请用户在本地补填密钥。',
    '   - 键名像密钥（如 `Authorization`、token、key、secret、password、pwd、passphrase、pat、cookie、credential、auth、bearer、session、jwt、dsn、connection_string、access，以及带 `-` 或 `_` 的变体），且值为空或仍是 `${...}` 占位符时，同样请用户在本地补填。',
    '   - 不得编造或猜测密钥。已有真实非空内容的值原样使用，不再询问。',
    '',
    '以上 MCP ID、Space ID 和 API 地址是本次操作的权威输入。不要自行改写 ID。',
  ].join('\n');
}

/**
 * The id counts only in update mode. A creation ignores it even when it is given.
 */
interface ExpertPromptOptions extends PromptScope {
  kind: ExpertKind;
  mode: 'create' | 'update';
  /** The expert or squad to update. */
  id?: string;
}

/**
 * What differs between the two kinds. The plugin type goes into the category command and into the
 * payload's `plugin_type`, so both come from one value. The file is the payload that the agent
 * writes and later passes to upsert as `--data @`. The placeholder stands for an unusable id: a
 * squad update with the id '..' reads `--plugin-id <squad-id>`. Each kind needs a request for both
 * modes, since the mode is the key.
 */
const EXPERT_KINDS = {
  agent: {
    noun: '专家',
    pluginType: 'expert',
    file: 'expert-plugin.json',
    placeholder: '<expert-id>',
    requests: {
      create:
        '请提供要上架的专家信息（名称、简介、分类、角色说明 instruction，可选 mcp_config、skills 包），或提供 Agent 当前运行环境可访问的 expert.json / expert.yaml 路径。',
      update:
        '请提供要更新的专家字段（名称、简介、分类、instruction、mcp_config、skills 包中的任意项；只覆盖本次明确要求修改的内容），或提供 Agent 当前运行环境可访问的 expert.json / expert.yaml 路径。',
    },
  },
  squad: {
    noun: '专家团',
    pluginType: 'expert_team',
    file: 'team-plugin.json',
    placeholder: '<squad-id>',
    requests: {
      create:
        '请提供要上架的专家团信息（名称、简介、分类、各成员及其角色 / 是否 Leader、调度规则 strategies、依赖 dependencies、权限 permission），或提供 Agent 当前运行环境可访问的 squad.json / squad.yaml 路径。',
      update:
        '请提供要更新的专家团字段（名称、简介、分类、成员 / 角色 / Leader、调度规则、依赖、权限中的任意项；只覆盖本次明确要求修改的内容），或提供 Agent 当前运行环境可访问的 squad.json / squad.yaml 路径。',
    },
  },
} as const;

/** Has an agent publish an expert or a squad, or change one that the user has published. */
export function getExpertBotPublishPrompt({ kind, mode, id, ...scope }: ExpertPromptOptions): string {
  const { noun, pluginType, file, placeholder, requests } = EXPERT_KINDS[kind];
  const spaceId = sanitizeShellSpaceId(scope.spaceId);
  const apiBaseUrl = apiBaseOrPlaceholder(scope.apiBaseUrl);
  // Computed in both modes, but only an update puts it into the text: the ID line and the update
  // flow.
  const assetId = sanitizeShellId(id, placeholder);
  const isUpdate = mode === 'update';
  // Head and tail are shared, and only the flow in the middle depends on the mode. Both flows end
  // with a code block and a blank line, so the bullets after them keep the indent to remain part
  // of step 4.
  return [
    isUpdate
      ? `使用 zuno-cli 内置的 \`zuno-marketplace\` Skill，更新 ZUNO Marketplace 上已上架的${noun}。`
      : `使用 zuno-cli 内置的 \`zuno-marketplace\` Skill，将指定${noun}上架到 ZUNO Marketplace。`,
    '',
    `- Space ID：\`${spaceId}\``,
    `- API 地址：\`${apiBaseUrl}\``,
    ...(isUpdate ? [`- ${noun} ID：\`${assetId}\``] : []),
    '',
    `如果当前消息没有${noun}信息或配置路径，只回复：`,
    `> ${requests[mode]}`,
    '',
    NO_NARRATION_OR_SEARCH,
    '',
    ...promptSteps({ spaceId, apiBaseUrl, reading: `${reading('expert.md')}（squad 与 expert 同一套命令）` }),
    ...(isUpdate ? updateFlow({ pluginType, file, assetId }) : createFlow({ pluginType, file })),
    '   - 写操作使用 Bot 的 profile，不传 `created_by_type`。创建、更新、发布或审核失败时不得伪造成功：保留本地 payload 文件，并返回可重试的命令和错误摘要。',
    '   - 不要使用旧的 expert 或 squad 专用 create、update、get、category 和 skill 上传命令。',
    '',
    '以上 Space ID 和 API 地址是本次操作的权威输入。',
  ].join('\n');
}

interface ExpertFlow {
  pluginType: string;
  file: string;
}

/**
 * Nothing is saved before the confirmation, and the draft is saved before it is published or sent
 * to review. No id exists when the prompt is built, so the final check carries `<plugin-id>` for
 * the agent to fill in.
 */
function createFlow({ pluginType, file }: ExpertFlow): string[] {
  return [
    '4. 按 `expert.md` 的 Create / Publish 流程完成上架：',
    ...categoryStep(pluginType),
    CATEGORY_ID_ONLY,
    `   - 按 \`expert.md\` 编写 \`${file}\`：设置 \`plugin_type: "${pluginType}"\`，并准备完整的 \`manifest_json\`、\`plugin_json\` 和 \`relations\`。`,
    SKILL_PACKAGES_LATER,
    SECRET_PLACEHOLDERS,
    ...confirmationStep('发布预览', '确认上架', '创建、更新、发布或提交审核'),
    ...AFTER_CONFIRMATION,
    `   - 先用 \`plugin upsert --data @${file}\` 保存草稿，再按 \`expert.md\` 继续 \`plugin publish\` 或 \`plugin review-request create\`。只有 \`expert.md\` 要求且版本来源明确时才传 \`--version\`。`,
    ...readBackStep('最后运行以下命令读回核对：', '<plugin-id>'),
  ];
}

/**
 * The record is read twice. The first reading must come before the payload is written, as an
 * update replaces the whole record: fields left out would be zeroed and relations left out would
 * be removed. The second one checks the result. Both use the same id as the upsert, so for coach
 * each command says `--plugin-id coach`.
 */
function updateFlow({ pluginType, file, assetId }: ExpertFlow & { assetId: string }): string[] {
  return [
    '4. 按 `expert.md` 的 Update / Review Request 流程完成更新：',
    ...categoryStep(pluginType),
    CATEGORY_ID_ONLY,
    ...readBackStep(`先运行以下命令读回现有记录，以其结果作为 \`${file}\` 的基线：`, assetId),
    `   - 设置 \`plugin_type: "${pluginType}"\`，并准备完整的 \`manifest_json\`、\`plugin_json\` 和 \`relations\`。`,
    '   - 更新是整条记录的全量替换：请求体中缺少的字段会被写成零值，缺少的 relation 会被软删除。因此未修改的 `plugin_name`、`publisher`、`icon`、`tags`、`visibility` 和 `category_id` 要按读回的值原样写回，保留的 relation 要带上原有的 `relation_id` 和 `data`，只覆盖用户明确要求修改的内容。',
    '   - 图标通过 `icon` 字段本身写回，不要使用展示字段 `icon_url`。不传 `version`，由服务端保留当前版本号。',
    SKILL_PACKAGES_LATER,
    SECRET_PLACEHOLDERS,
    ...confirmationStep('更新预览', '确认更新', '创建、更新、发布或提交审核'),
    ...AFTER_CONFIRMATION,
    `   - 对可编辑的草稿，或组织内可见但未上架的记录，优先使用 \`plugin upsert --data @${file}\`，并把 \`plugin.plugin_id\` 设为 \`${assetId}\`。`,
    '   - 只有目标已在组织内上架，或 upsert 返回任何 409（包括 `listed_requires_review` 和 `review_pending`）时，才走 `expert.md` 的审核流程。已有待审核申请时先查看、取消或复用，不要再用 `plugin review-request create` 重复提交。审核 payload 的文件名和结构以 `expert.md` 为准，不要引用流程中没有产生的文件。',
    ...readBackStep('最后运行以下命令读回核对：', assetId),
  ];
}

/**
 * Part of a sentence, not a line: promptSteps puts it behind the words on the chosen profile and
 * adds the colon, so it has no punctuation at its end.
 */
function reading(file: string): string {
  return `读取并遵循最新的 \`zuno-marketplace\` Skill 中的 \`${file}\``;
}

/**
 * The type decides which categories the service lists, so it must be the one that the payload
 * declares. `<profile>` stays as it is, for the agent to replace with the profile chosen in step
 * 2. The last blank line separates the code block from the next bullet.
 */
function categoryStep(pluginType: string): string[] {
  return [
    '   - 运行以下命令获取有效的 `category_id`：',
    '',
    '     ```bash',
    `     zuno-cli marketplace plugin-category list --scene-code default --plugin-type ${pluginType} --profile <profile>`,
    '     ```',
    '',
  ];
}

/**
 * The id enters the command as given, so callers pass a sanitized one or a fixed placeholder.
 * Relations are included because an update must send back those it keeps.
 */
function readBackStep(text: string, pluginId: string): string[] {
  return [
    `   - ${text}`,
    '',
    '     ```bash',
    `     zuno-cli marketplace plugin get --plugin-id ${pluginId} --include-relations --profile <profile>`,
    '     ```',
    '',
  ];
}

/** The agent does nothing lasting before its user has seen the preview and answered with exactly this reply. */
function confirmationStep(preview: string, reply: string, deeds: string): string[] {
  // The text tells the user to answer with exactly four characters, so a reply of another length
  // would contradict it. Both 确认上架 and 确认更新 have four. The deeds finish the sentence on what is
  // forbidden until then.
  return [
    `   - 向用户展示${preview}并暂停，直到用户准确回复“${reply}”这四个字。没有收到这一回复，不得${deeds}。可以先用 \`--dry-run\` 打印请求。`,
  ];
}

const CATEGORY_ID_ONLY = '   - 请求体中写 `category_id`，不要写分类名称。';

/**
 * Single quotes keep every `${...}` literal. The rule in short: trim the key, turn what is neither
 * letter nor digit into `_`, then use upper case, so `X-Api-Secret` gives `${X_API_SECRET}`.
 */
const SECRET_PLACEHOLDERS =
  '   - 需要使用者自行填写的 `env` 或 `headers` 密钥一律写成占位符，不得写入真实密钥。占位符是 `${规范化键名}`：键名去掉首尾空白，非字母、非数字的字符换成 `_`，再转为大写。例如 header `Authorization` 写成 `${AUTHORIZATION}`，`X-Api-Secret` 写成 `${X_API_SECRET}`，`GITHUB_TOKEN` 写成 `${GITHUB_TOKEN}`。不得使用通用的 `${VAR}`；即使 `mcp.md` 的示例把键 `TOKEN` 配成 `${GITHUB_TOKEN}`，也要使用该键自己的占位符 `${TOKEN}`。';

/**
 * Belongs before the confirmation. Its counterpart in AFTER_CONFIRMATION does the import, so the
 * two must be changed together.
 */
const SKILL_PACKAGES_LATER =
  '   - Skill 包此时只确认内容和目标，不写入任何包；预览中必须列出每个将要创建或覆盖的 Skill 插件。';

/**
 * A clause without bullet or indent, because it is appended to two different lines.
 */
const PRESIGNED_SECRETS =
  '不得输出预签名上传的 `presigned_url`、`method` 或 `headers`，也不得把它们写入 payload 文件。';

/**
 * Spread directly behind the confirmation step in both flows, since these lines allow the writing
 * that was held back until then.
 */
const AFTER_CONFIRMATION = [
  '   - 确认后只使用 `expert.md` 中统一的 `zuno-cli marketplace plugin ...` 命令。',
  `   - Skill 包此时按 \`expert.md\` 和 \`skills.md\` 中统一的 Skill 上传、解析和 \`plugin import\` 流程处理；${PRESIGNED_SECRETS}`,
];
