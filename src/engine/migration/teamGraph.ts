/*
 * Reads the folders, rooms and delegations of an imported team, and matches created bots with
 * agents. For a document, the source is chosen from its package, the groups and delegations are
 * read, and references to unknown agents are collected. The readers share a map of names and add
 * to it, so the search for such references has to come last. The graph is stored in the document
 * only if one of its lists has an entry. The matching of bots is independent of this.
 */
import { isRecord } from '../records/coerce';
import { firstTrimmedText, type Json, recordOf, recordsOf } from './fields';
import type { MigrationAgent, MigrationDocument } from './migrationDocument';

interface Group {
  source_id: string;
  name: string;
  member_source_agent_ids: string[];
  default_responder_source_id?: string;
}

interface Delegation {
  from_source_agent_id: string;
  to_source_agent_id: string;
  label?: string;
}

interface UnresolvedLink {
  /**
   * Empty if a group has no member that was imported.
   */
  from_source_agent_id: string;
  missing_source_id: string;
  kind: 'agent';
  note: string;
}

/** The structure of a team: folders, rooms, and which agent delegates work to which. */
export interface TeamGraph {
  folders: Group[];
  rooms: Group[];
  delegations: Delegation[];
  /** References to team members that were not imported. */
  unresolved_links: UnresolvedLink[];
}

/**
 * A single entry in one of the lists is enough, even if it is only an unresolved link.
 */
export const hasTeamGraph = (graph: TeamGraph | null | undefined): graph is TeamGraph =>
  Boolean(graph && Object.values(graph).some((list) => Array.isArray(list) && list.length > 0));

/**
 * Joins name and place in a note, as in "Alex · Design", from which `teamNoteName` returns "Alex".
 * Both have to use the same separator.
 */
const SEPARATOR = ' · ';
/** Returns the name of a team member that was not imported. The note of a link begins with it. */
export const teamNoteName = (note: string): string => note.split(SEPARATOR, 1)[0] ?? '';

/** Names of agents by their ids. If an id has several names, the first one is used. */
type Names = Map<string, string>;

function readMemberId(value: unknown, names: Names, ...fields: string[]): string {
  // A member may be given as a plain id instead of a record. The number 7 becomes "7", and null
  // gives an empty id, which the callers drop.
  if (!isRecord(value)) return firstTrimmedText({ value: String(value ?? '') }, 'value');
  const id = firstTrimmedText(value, ...fields);
  const name = firstTrimmedText(value, 'name');
  // A name that is already known, for example from the directory, is kept.
  if (id && name && !names.has(id)) names.set(id, name);
  return id;
}

function readGroups(list: unknown, kind: 'folder' | 'room', names: Names): Group[] {
  return recordsOf(list).map((group, index) => {
    const members = group.members ?? group.agents ?? group.member_ids;
    const ids = (Array.isArray(members) ? members : []).map((member) =>
      readMemberId(member, names, 'id', 'agent_id', 'source_id'),
    );
    // False for folders and empty for rooms without a responder. In both cases the spread below
    // adds no field.
    const responder =
      kind === 'room' && firstTrimmedText(group, 'default_responder', 'default_responder_id');
    // Missing ids and names come from the position: the third room becomes "room-3" with the name
    // "#3".
    return {
      source_id: firstTrimmedText(group, 'id') || `${kind}-${index + 1}`,
      name: (firstTrimmedText(group, 'name') || `#${index + 1}`).slice(0, 100),
      member_source_agent_ids: [...new Set(ids.filter(Boolean))],
      ...(responder && { default_responder_source_id: responder }),
    };
  });
}

function readDelegations(team: Json, agents: Json[], names: Names): Delegation[] {
  const found = new Map<string, Delegation>();
  const add = (from: string, to: string, label = '') => {
    // The null character keeps pairs apart that would look the same when joined, such as "a" with
    // "bc" and "ab" with "c".
    const key = `${from}\0${to}`;
    // The first entry for a pair wins. The team's own delegations are added first, so their labels
    // are not lost to the entries of the agents, which have none.
    if (!from || !to || from === to || found.has(key)) return;
    found.set(key, {
      from_source_agent_id: from,
      to_source_agent_id: to,
      ...(label && { label: label.slice(0, 100) }),
    });
  };
  for (const one of recordsOf(team.delegations)) {
    const ends = [
      firstTrimmedText(one, 'from', 'from_agent'),
      firstTrimmedText(one, 'to', 'to_agent'),
    ] as const;
    add(...ends, firstTrimmedText(one, 'label', 'reason'));
  }
  for (const agent of agents) {
    const others = agent.delegates_to ?? agent.delegatesTo;
    for (const other of Array.isArray(others) ? others : []) {
      add(firstTrimmedText(agent, 'id', 'key'), readMemberId(other, names, 'id'));
    }
  }
  return [...found.values()];
}

export function findUnresolvedTeamLinks(
  graph: Omit<TeamGraph, 'unresolved_links'>,
  known: ReadonlySet<string>,
  names: ReadonlyMap<string, string>,
): UnresolvedLink[] {
  const links = new Map<string, UnresolvedLink>();
  const addIfMissing = (from: string, missing: string | undefined, place = '') => {
    // An agent that is missing from several groups gets one link for each `from`, with the first
    // group in its note.
    const key = `${missing}\0${from}`;
    if (!missing || known.has(missing) || links.has(key)) return;
    const name = names.get(missing) ?? missing;
    links.set(key, {
      from_source_agent_id: from,
      missing_source_id: missing,
      kind: 'agent',
      note: place ? name + SEPARATOR + place : name,
    });
  };
  for (const group of [...graph.folders, ...graph.rooms]) {
    const members = group.member_source_agent_ids;
    // A missing member cannot be the source of a link, so the first known member represents the
    // group.
    const from = members.find((id) => known.has(id)) ?? '';
    for (const id of members) addIfMissing(from, id, group.name);
    addIfMissing(from, group.default_responder_source_id, group.name);
  }
  // Both ends are checked. If neither agent is known, this gives two links, one in each direction.
  for (const { from_source_agent_id: from, to_source_agent_id: to } of graph.delegations) {
    addIfMissing(from, to);
    addIfMissing(to, from);
  }
  return [...links.values()];
}

export function buildTeamGraph(
  team: unknown,
  agents: Json[],
  known: ReadonlySet<string>,
): { graph: TeamGraph; names: Names } {
  const source = recordOf(team);
  const names: Names = new Map();
  for (const one of recordsOf(source.directory ?? source.agents ?? source.members)) {
    const [id, name] = [firstTrimmedText(one, 'id'), firstTrimmedText(one, 'name')];
    if (id && name) names.set(id, name);
  }
  // Has to run before the search for links, because reading members can add names that the notes
  // need.
  const found = {
    folders: readGroups(source.folders, 'folder', names),
    rooms: readGroups(source.rooms, 'room', names),
    delegations: readDelegations(source, agents, names),
  };
  const unresolved_links = findUnresolvedTeamLinks(found, known, names);
  return { graph: { ...found, unresolved_links }, names };
}

const hasItems = (value: unknown) => Array.isArray(value) && value.length > 0;

/** Builds the team graph from the package that the document contains. */
export function attachPackageTeamGraph(document: MigrationDocument): void {
  const { openkova_package_v2: whole, agents } = document;
  // A graph that already has entries is never replaced.
  if (hasTeamGraph(document.team_graph as TeamGraph | undefined)) return;
  if (agents.length < 2 || !whole) return;
  const source = isRecord(whole.package) ? whole.package : whole;
  const team = recordOf(source.team);
  const hasTeam = [team.rooms, team.folders, team.delegations].some(hasItems);
  // An explicit graph takes precedence over the team, which counts only if one of its lists has
  // entries.
  const described = isRecord(source.team_graph) ? source.team_graph : hasTeam ? team : undefined;
  const members = recordsOf(source.agents).map((agent) => ({
    ...agent,
    id: firstTrimmedText(agent, 'key', 'id'),
  }));
  // Without a described team, the delegations of the agents alone can still make a graph.
  if (!described && !members.some((one) => hasItems((one as Json).delegates_to))) return;
  // References may use either the id or the key of an agent, so both count as known.
  const known = new Set(agents.flatMap(({ source_agent_id, key }) => [source_agent_id, key]));
  const { graph } = buildTeamGraph(described, members, known);
  if (hasTeamGraph(graph)) document.team_graph = graph;
}

interface CreatedBot {
  id: string;
  name: string;
  /** The agent of which the bot has received something. Team imports do not name it. */
  source_agent_id?: string;
}

/**
 * Returns the created bot for each agent. If the engine left some agents out, bots are matched by the
 * id of their agent, or by name. Each bot belongs to one agent only.
 */
export function botsForAgents(
  agents: readonly Pick<MigrationAgent, 'source_agent_id' | 'name'>[],
  bots: readonly CreatedBot[],
): Map<string, CreatedBot> {
  // With equal numbers, only the position counts; names and ids are not compared.
  if (agents.length === bots.length) {
    return new Map(agents.map((agent, at) => [agent.source_agent_id, bots[at] as CreatedBot]));
  }
  // Copied because `splice` below removes each bot that is used. With the agents A, B, B and two
  // bots named B, the first B gets the first bot and the second B the other.
  const unusedBots = [...bots];
  const pairs = agents.flatMap(({ source_agent_id, name }) => {
    // A bot that names its agent matches only by that id, even if another agent has its name.
    const at = unusedBots.findIndex((bot) =>
      bot.source_agent_id === undefined
        ? bot.name === name
        : bot.source_agent_id === source_agent_id,
    );
    // Agents without a bot get no entry in the result.
    return at < 0 ? [] : unusedBots.splice(at, 1).map((bot) => [source_agent_id, bot] as const);
  });
  return new Map(pairs);
}
