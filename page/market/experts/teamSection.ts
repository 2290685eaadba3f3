/** How a squad works together, out of the section "协作方式" of its AGENTS.md. */
export interface TeamAgentsSection {
  leader: string;
  /** In the order in which they apply. */
  strategies: string[];
  dependencies: { blocking: string[]; recommended: string[] };
  permission: string;
}

/** The headings and marks are those of the format, whatever language the squad's own texts are in. */
export function parseTeamAgentsMarkdown(text: string): TeamAgentsSection {
  const section: TeamAgentsSection = {
    leader: '',
    strategies: [],
    dependencies: { blocking: [], recommended: [] },
    permission: '',
  };
  let isInside = false;
  let subsection = '';
  for (const line of text.split('\n').map((raw) => raw.trim())) {
    const [, level = '', heading = ''] = /^(##|###) (.*)$/.exec(line) ?? [];
    if (level === '##') {
      isInside = heading.trim() === '协作方式';
      subsection = '';
    } else if (isInside && level === '###') {
      subsection = heading.trim();
    } else if (isInside) {
      readLine(line, subsection, section);
    }
  }
  return section;
}

function readLine(line: string, subsection: string, section: TeamAgentsSection): void {
  const after = (mark: string) => (line.startsWith(mark) ? line.slice(mark.length).trim() : undefined);
  if (subsection === '') section.leader = after('- Leader:') ?? section.leader;
  if (subsection === '策略') section.strategies.push(...(/^\d+\.\s+(\S.*)$/.exec(line)?.slice(1) ?? []));
  if (subsection === '依赖') {
    const [blocking, recommended] = [after('- 阻塞:'), after('- 推荐:')];
    if (blocking !== undefined) section.dependencies.blocking.push(blocking);
    if (recommended !== undefined) section.dependencies.recommended.push(recommended);
  }
  if (subsection === '权限') section.permission ||= line;
}
