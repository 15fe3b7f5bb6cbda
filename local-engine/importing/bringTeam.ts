/*
 * Turns the team graph of an import into entries of the team memory. Folders and rooms become
 * facts about who works together, and delegations become facts about who hands work to whom. The
 * graph names agents by their former ids, so these are first mapped to the names of the bots they
 * became. Facts already known are dropped before the rest is written.
 */
import type { TeamGraph } from '../../src/engine/migration/teamGraph';
import { asFields, type Fields, recordsIn, textIn } from '../base/http/input';
import { phrase } from '../base/words/language';
import type { Workspace } from '../context';
import { findBot } from '../homes/bots/bots';
import { addTeamEntry, listTeamMemory, type TeamFact } from '../homes/memory/teamMemory';

/** The names of those who came along, by their ids in the other assistant. */
function readNames(w: Workspace, bots: unknown): Map<string, string> {
  // These are ids of bots here, not of agents; the table links the two.
  const ids = new Set(recordsIn(bots).map((bot) => textIn(bot, 'id')));
  const rows = w.db.all<{ agentId: string; botId: string }>(
    'SELECT agentId, botId FROM importedAgents WHERE accountId = ?',
    w.accountId,
  );
  // Filtered before findBot is called, so only bots named in this import are looked up.
  return new Map(
    rows
      .filter(({ botId }) => ids.has(botId))
      .map(({ agentId, botId }) => [agentId, findBot(w, botId).settings.name]),
  );
}

/** Lets all bots know who of them works with whom, as it was in the other assistant. */
export function bringTeam(w: Workspace, { team_graph, bots }: Fields): number {
  const graph = asFields(team_graph) as Partial<Record<keyof TeamGraph, unknown>>;
  const names = readNames(w, bots);
  const groups = [...recordsIn(graph.folders), ...recordsIn(graph.rooms)];
  const facts: TeamFact[] = groups.flatMap((group) => {
    const ids = group.member_source_agent_ids;
    // An id without a bot gives an empty list, which flatMap removes.
    const members = (Array.isArray(ids) ? ids : []).flatMap((id) => names.get(String(id)) ?? []);
    const first = names.get(textIn(group, 'default_responder_source_id'));
    // With fewer than two known members there is nobody to work with, so the group gives no fact.
    if (members.length < 2) return [];
    const together = phrase(w, 'Work together: {names}.', { names: members.join(', ') });
    const answers = first && phrase(w, 'Answers first: {name}.', { name: first });
    const detail = [together, answers].filter(Boolean).join(' ');
    return { kind: 'term', name: textIn(group, 'name').slice(0, 120), detail };
  });
  for (const one of recordsIn(graph.delegations)) {
    const [from, to] = ['from_source_agent_id', 'to_source_agent_id'].map((end) =>
      names.get(textIn(one, end)),
    );
    // Both ends must have come along, or the sentence would lack a name.
    if (!from || !to) continue;
    const what = textIn(one, 'label');
    const detail = phrase(w, '{from} hands work to {to}.', { from, to }) + (what && ` ${what}`);
    facts.push({ kind: 'decision', name: `${from} → ${to}`, detail });
  }
  // Compares name and detail together: a group whose members have changed counts as new, while
  // importing the same graph again returns 0.
  const known = new Set(listTeamMemory(w).map(({ name, detail }) => `${name}\n${detail}`));
  const fresh = facts.filter(({ name, detail }) => !known.has(`${name}\n${detail}`));
  // One transaction for all entries, so a failure leaves none of them behind.
  w.db.transaction(() => {
    for (const fact of fresh) addTeamEntry(w, fact, 'accepted');
  });
  return fresh.length;
}
