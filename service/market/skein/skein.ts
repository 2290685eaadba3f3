/*
 * Installs experts and squads as agents in the workspaces of a simulated runtime service. The
 * workspaces are a fixed list, while agents and the outage switch are kept in tables of the
 * service. install makes its checks first and only then writes one agent for each plugin involved.
 * It finds runtimes through workspacesFor, so a viewer can reach only those of the current space.
 * An outage stops install, but not the listing of workspaces and runtimes.
 */
import { Refusal } from '../../domain/Refusal';
import { randomId } from '../../domain/secrets';
import { SAMPLE_SPACES } from '../../sample/sampleIds';
import type { Service } from '../../service';
import { table } from '../../store/table';
import { getPlugin, type Plugin, requireSpaceAdmin, type Viewer } from '../plugins';
import { membersOf } from '../records';
import { invalidInput } from '../refusals';

interface Runtime {
  id: string;
  name: string;
  status: string;
}

interface Workspace {
  id: string;
  name: string;
  spaceId: string;
  runtimes: Runtime[];
}

/** Made from an expert, or from a squad with the agents of its members. */
interface Agent {
  id: string;
  name: string;
  pluginId: string;
  workspaceId: string;
  runtimeId: string;
  memberIds?: string[];
}

const WORKSPACES: Workspace[] = [
  {
    id: 'product',
    name: 'Product',
    spaceId: SAMPLE_SPACES.acme,
    runtimes: [
      { id: 'old-box', name: 'Old box', status: 'Offline' },
      { id: 'build-box', name: 'Build box', status: 'online' },
    ],
  },
  { id: 'sandbox', name: 'Sandbox', spaceId: SAMPLE_SPACES.acme, runtimes: [] },
];

const agents = table<Agent>('skeinAgents');
/** A row means that the runtime service doesn't answer the market. */
const outage = table<true>('skeinOutage', { saved: false });

export function switchSkein(service: Service, isOn: boolean): void {
  // One row under a fixed key stands for the outage, so switching off twice changes nothing.
  if (isOn) outage(service).clear();
  else outage(service).set('', true);
}

export function workspacesFor({ spaceId }: Viewer): Workspace[] {
  return WORKSPACES.filter((workspace) => workspace.spaceId === spaceId);
}

export function runtimesIn(viewer: Viewer, workspaceId: string): Runtime[] {
  // An unknown workspace and one of another space both give an empty list, and install refuses
  // both alike.
  return workspacesFor(viewer).find(({ id }) => id === workspaceId)?.runtimes ?? [];
}

/** Nothing is stored unless everything can be: a squad comes with all its members. */
export function install(viewer: Viewer, pluginId: string, place: Pick<Agent, 'workspaceId' | 'runtimeId'>) {
  const { service } = viewer;
  const plugin = getPlugin(viewer, pluginId);
  const isSquad = plugin.type === 'expert_team';
  if (!isSquad && plugin.type !== 'expert')
    throw invalidInput('只能安装专家或专家团', 'Only experts and squads can be installed.');
  if (outage(service).size)
    throw new Refusal(503, 'UPSTREAM_UNAVAILABLE', '织轮服务暂不可用', 'The Skein service is unavailable.');
  if (isSquad) requireSpaceAdmin(viewer);
  if (!runtimesIn(viewer, place.workspaceId).some(({ id }) => id === place.runtimeId))
    throw invalidInput('运行时不属于该工作空间', 'This runtime is not in the workspace.');

  const members = isSquad ? membersOf(service, plugin) : [];
  // Checks the names of the squad and its members together before the first write; a clash found
  // later would leave part of the squad behind.
  requireFreeNames(service, place.workspaceId, [plugin, ...members]);
  const add = ({ id: pluginId, name }: Plugin, memberIds?: string[]) => {
    const agent = { id: randomId(), name, pluginId, ...place, memberIds };
    agents(service).set(agent.id, agent);
    return agent.id;
  };
  // Counts once for the plugin asked for. The members of a squad aren't counted.
  plugin.installs++;
  // The inner calls run first, as arguments, so the members are stored before the squad and their
  // new ids become its memberIds. A squad of three makes four agents.
  return isSquad
    ? {
        squad_id: add(
          plugin,
          members.map((member) => add(member)),
        ),
      }
    : { agent_id: add(plugin) };
}

function requireFreeNames(service: Service, workspaceId: string, wanted: Plugin[]): void {
  const names = wanted.map(({ name }) => name);
  // Names are compared exactly, case included, and within one workspace, so another workspace may
  // use the same name.
  const isTaken = (agent: Agent) => agent.workspaceId === workspaceId && names.includes(agent.name);
  if ([...agents(service).values()].some(isTaken))
    throw new Refusal(409, 'CONFLICT', '工作空间中已有同名专家', 'The workspace already has an agent of this name.');
}
