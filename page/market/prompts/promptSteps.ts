// What the prompts have in common by which users hand work on the market to their agents. The agents read Chinese
// whatever the user's language is, so these texts are in no dictionary.

interface PromptTarget {
  /** Safe in a shell command, or a placeholder. */
  spaceId: string;
  apiBaseUrl: string;
  /** What the agent reads and follows before it begins. */
  reading: string;
}

export const NO_NARRATION = '不要解释正在读取内容、复述本 Prompt 或逐步播报检查过程。';
/** For a prompt that needs something of the user first. */
export const NO_NARRATION_OR_SEARCH = `${NO_NARRATION}用户提供前不要搜索磁盘或猜测路径。`;

/** Steps 1 to 3: the tool in its version, the profile of the space, the instructions. */
export function promptSteps({ spaceId, apiBaseUrl, reading }: PromptTarget): string[] {
  return [
    '1. 运行 `zuno-cli version`，从输出中读取 `version`，按 major、minor、patch 逐段做数值比较，要求不低于 `0.15.0`（例如 `0.9.0 < 0.15.0`）。',
    '   未安装或版本过低时，先询问用户是否安装或更新；用户同意后运行以下命令，再重新检查版本：',
    '',
    '   ```bash',
    '   npm install -g "@corvelle-oss/zuno-cli@>=0.15.0"',
    '   ```',
    '',
    '   仍不满足时停止，并给出上面这条可复制的命令；用户不同意时停止，并说明本流程需要 `zuno-cli >= 0.15.0`。',
    '',
    `2. 运行 \`zuno-cli auth list\`，选择 \`space_id\` 等于 \`${spaceId}\` 的唯一 profile。`,
    '   没有匹配或匹配不唯一时，从当前 Zuno Channel 的安全环境或配置中读取 Bot Token，',
    `   并通过标准输入登录或更新固定 profile \`space-${spaceId}\`：`,
    '',
    '   ```bash',
    `   <read-token> | zuno-cli auth login --with-token --profile space-${spaceId} --space ${spaceId} --api-base-url ${apiBaseUrl}`,
    '   ```',
    '',
    '   不得输出 Token 或把 Token 放入命令参数。',
    '',
    `3. 使用选定的 profile，${reading}：`,
    '   ```bash',
    '   zuno-cli skills zuno-marketplace --profile <profile>',
    '   ```',
    '',
  ];
}

/** The service's address, or the placeholder while there is none. */
export function apiBaseOrPlaceholder(apiBaseUrl = ''): string {
  return apiBaseUrl.trim() || '<api-base-url>';
}
