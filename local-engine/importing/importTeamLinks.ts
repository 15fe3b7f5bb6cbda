/*
 * Turns the folders, rooms and delegations of an imported team graph into entries of the team
 * memory. The graph names agents by their ids in the other assistant, so these are first mapped to
 * the current names of the imported bots. Links to agents without such a bot are dropped, and
 * entries that the memory already has are not added again.
 */
import type { TeamGraph } from '../../src/engine/migration/teamGraph';
import { asFields, asRecords, type Fields, getText } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { Workspace } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import { addTeamEntry, listTeamMemory, type TeamFact } from '../workspaces/memory/teamMemory';
import { presentAgents } from './importedAgents';

/** Returns the names of the imported bots by their agent ids in the other assistant. */
function readNames(w: Workspace, bots: unknown): Map<string, string> {
  // Only bots that the request lists count, and only if the account has them, since the rows come
  // from its own agents.
  const ids = new Set(asRecords(bots).map((bot) => getText(bot, 'id')));
  const rows = w.db.all<{ agentId: string; botId: string }>(
    `SELECT agentId, botId FROM ${presentAgents} WHERE importedAgents.accountId = ?`,
    w.accountId,
  );
  return new Map(
    rows
      .filter(({ botId }) => ids.has(botId))
      .map(({ agentId, botId }) => [agentId, requireBot(w, botId).settings.name]),
  );
}

/**
 * Adds to the team memory which bots worked together in the other assistant. Returns the number
 * of new entries.
 */
export function importTeamLinks(w: Workspace, { team_graph, bots }: Fields): number {
  const graph = asFields(team_graph) as Partial<Record<keyof TeamGraph, unknown>>;
  const names = readNames(w, bots);
  const groups = [...asRecords(graph.folders), ...asRecords(graph.rooms)];
  const facts: TeamFact[] = groups.flatMap((group) => {
    const ids = group.member_source_agent_ids;
    // Ids without an imported bot vanish here. A room of three agents of which one was imported
    // has one member left, and so gives no entry.
    const members = (Array.isArray(ids) ? ids : []).flatMap((id) => names.get(String(id)) ?? []);
    const responder = names.get(getText(group, 'default_responder_source_id'));
    if (members.length < 2) return [];
    const together = translate(w, 'Work together: {names}.', { names: members.join(', ') });
    const answers = responder && translate(w, 'Answers first: {name}.', { name: responder });
    const detail = [together, answers].filter(Boolean).join(' ');
    return { kind: 'term', name: getText(group, 'name').slice(0, 120), detail };
  });
  for (const one of asRecords(graph.delegations)) {
    // Both ends must be known, or the delegation is left out. From “A” to “B” with the label
    // “Drafts”, the entry is named “A → B”, and the label follows the sentence.
    const [from, to] = ['from_source_agent_id', 'to_source_agent_id'].map((end) =>
      names.get(getText(one, end)),
    );
    if (!from || !to) continue;
    const what = getText(one, 'label');
    const detail = translate(w, '{from} hands work to {to}.', { from, to }) + (what && ` ${what}`);
    facts.push({ kind: 'decision', name: `${from} → ${to}`, detail });
  }
  // Compares the finished texts, so a bot with a new name gives a new entry beside the old one.
  const known = new Set(listTeamMemory(w).map(({ name, detail }) => `${name}\n${detail}`));
  const fresh = facts.filter(({ name, detail }) => !known.has(`${name}\n${detail}`));
  // In one transaction, so that an error leaves none of the entries behind.
  w.db.transaction(() => {
    for (const fact of fresh) addTeamEntry(w, fact, 'accepted');
  });
  return fresh.length;
}
