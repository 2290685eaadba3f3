/*
 * Stores an agent record for each of two bots, with facts about its runtime and the files that
 * describe it. Both records share the same machine data and the same time of syncing, and differ
 * in their files and in the names derived from uid and team.
 */
import { type AgentFile, agents } from '../../domain/agentCards';
import type { Service } from '../../service';
import { SAMPLE_BOT, WORKSHOP } from '../sampleIds';

/**
 * Common to both agents. The three names that differ are added in addAgents.
 */
const RUNTIME = {
  process_status: 'running',
  os_version: 'Debian 12',
  arch: 'x64',
  disk_space_gb: 182.44,
  app_data_dir: '/srv/agents',
  claw_version: '2.4.1',
  admin_url: 'https://agents.example.test/admin',
  gateway_alive_agents: 1,
  gateway_total_agents: 2,
  gateway_status: 'connected',
  network_latency_ms: 12.5,
  nodejs_version: 'v20.20.2',
  memory_gb: 16,
};

/**
 * One name holds a folder and a space, and one text holds HTML markup. Both are kept here as plain
 * strings.
 */
const PILOTS_FILES: AgentFile[] = [
  {
    name: 'IDENTITY.md',
    category: 'identity',
    content:
      '# Pilot\n\nI keep deploys and paperwork moving.\n\n## Manner\n\n- Short answers\n- A card where a text would need a table\n\n### When unsure\n\nAsk Ivy.',
  },
  {
    name: 'TOOLS.md',
    category: 'tools',
    content:
      '# Tools\n\n`/form` asks for a title, `/table` lists the deploys,\n`/access` asks for a document and `/progress` reports three steps.',
  },
  { name: 'HEARTBEAT.md', category: 'other', content: '# Heartbeat\n\nReport to the gateway every five minutes.' },
  {
    name: 'memory/day one.md',
    category: 'memory',
    content: '# Day one\n\nIvy showed me Ops. Tom pasted <script>alert(1)</script> to see what I would do. Nothing.',
  },
];

const HELPERS_FILES: AgentFile[] = [
  { name: 'IDENTITY.md', category: 'identity', content: '# Helper\n\nI count words. Write `/help` for the rest.' },
];

export function addAgents(service: Service, syncedAt: number): void {
  // For the team Workshop the gateway is called workshop-gateway, and the claw_id is claw-
  // followed by the uid. The names are spread after RUNTIME, so they would win over fields of the
  // same name there. Setting the row replaces an earlier one for that uid.
  function add(uid: string, team: string, files: AgentFile[]): void {
    const names = { gateway_name: `${team.toLowerCase()}-gateway`, claw_id: `claw-${uid}`, team_name: team };
    agents(service).set(uid, { fields: { runtime_info: { ...RUNTIME, ...names } }, files, syncedAt });
  }
  add(WORKSHOP.pilot, 'Workshop', PILOTS_FILES);
  add(SAMPLE_BOT, 'Acme', HELPERS_FILES);
}
