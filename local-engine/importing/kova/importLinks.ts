import { redactImportValue } from '../../../src/engine/migration/redaction';
import { asRecords, getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { findImportedBot } from '../importedAgents';
import { importTeamLinks } from '../importTeamLinks';
import { findMovedBot, type MovedBot } from './movedBots';
import { sourceAgentKey } from './sourceBots';
import type { SourceFolder } from './sourceFolder';

/**
 * Adds to the team memory with which of the moved bots this one shares its work. Each link is added
 * once, because the user may have deleted or changed it since. Returns all links of the bot.
 */
export function importLinks(
  w: Workspace,
  source: SourceFolder,
  { id, botId, before }: { id: string; botId: string; before: MovedBot | null },
): string[] {
  const links = new Set(before?.links);
  const delegations: object[] = [];
  const bots = [{ id: botId }];
  for (const one of asRecords(source.manifest.delegations)) {
    const [from, to] = [getText(one, 'from'), getText(one, 'to')];
    if (from !== id && to !== id) continue;
    const partnerId = findImportedBot(w, sourceAgentKey(source, from === id ? to : from));
    const partner = partnerId && findMovedBot(w, partnerId);
    if (!partner) continue;
    const link = `${from} → ${to}`;
    const isFromEarlierVersion = before && !before.lastMove && !partner.lastMove;
    const isKnown = isFromEarlierVersion || links.has(link) || partner.links?.includes(link);
    links.add(link);
    if (isKnown) continue;
    const label = getText(one, 'label');
    delegations.push({ from_source_agent_id: from, to_source_agent_id: to, label });
    bots.push({ id: partnerId });
  }
  importTeamLinks(w, redactImportValue({ team_graph: { delegations }, bots }).value);
  return [...links];
}
