import type {
  MigrationAgent,
  MigrationDocument,
} from '../../../src/engine/migration/migrationDocument';
import { collapseText } from '../../../src/engine/migration/text';
import type { Workspace } from '../../context';
import { findNote, listNotes } from '../../workspaces/memory/memory';
import { findImportedBot } from '../importedAgents';
import { disableKnownCards } from '../importedCards';
import { findMovedBot } from './movedBots';
import { sourceAgentKey } from './sourceBots';
import type { SourceFolder } from './sourceFolder';

/**
 * Disables all memories of a bot. Those that its notes lack may be new in Kova or deleted here, so
 * the user has to choose.
 */
function disableAll(w: Workspace, botId: string, { passport, ...agent }: MigrationAgent) {
  const texts = listNotes(w, botId).map(({ path }) => findNote(w, botId, path)?.text ?? '');
  const lines = new Set(texts.flatMap((text) => text.split('\n').map(collapseText)));
  const cards = passport.cards.map((card) => {
    const isStanding = lines.has(`- ${collapseText(card.body)}`);
    const state = isStanding ? ('unchanged' as const) : ('new' as const);
    return { ...card, diff_state: state, enabled: false };
  });
  return { ...agent, passport: { ...passport, cards } };
}

/** Disables the memories that the bots have received in an earlier move. */
export function disableMovedMemory(
  w: Workspace,
  source: SourceFolder,
  document: MigrationDocument,
): MigrationDocument {
  const findBot = (agent: MigrationAgent) =>
    findImportedBot(w, sourceAgentKey(source, agent.source_agent_id));
  const bots = new Map(
    document.agents.flatMap((agent) => {
      const botId = findBot(agent);
      return botId ? [[agent, botId] as const] : [];
    }),
  );
  const compared = disableKnownCards(w, document, bots);
  const agents = compared.agents.map((agent) => {
    const botId = findBot(agent) ?? '';
    const moved = findMovedBot(w, botId);
    return moved && !moved.lastMove ? disableAll(w, botId, agent) : agent;
  });
  return { ...compared, agents };
}
