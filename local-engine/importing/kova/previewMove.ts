import { categoryCoverage, overallCoverage } from '../../../src/engine/migration/buildDocument';
import type { JsonItem } from '../../../src/engine/migration/jsonStream';
import {
  type CategoryCoverage,
  MIGRATION_FORMAT,
  type MigrationAgent,
  type MigrationDocument,
} from '../../../src/engine/migration/migrationDocument';
import { readMigrationDocument } from '../../../src/engine/migration/readDocument';
import { redactExceptChats } from '../../../src/engine/migration/redactDocument';
import { createRedactionCounter } from '../../../src/engine/migration/redaction';
import { buildTeamGraph } from '../../../src/engine/migration/teamGraph';
import { calculateInSteps } from '../../base/database/runInSteps';
import { ApiError } from '../../base/http/apiError';
import { asRecords, type Fields, getText, type Input } from '../../base/http/input';
import type { Workspace } from '../../context';
import { isArchived } from '../../workspaces/bots/bots';
import { findImportedBot } from '../importedAgents';
import { disableKnownCards } from '../importedCards';
import type { PreviewedImport } from '../previewImport';
import { sealToken } from './sealedToken';
import {
  countSourceChats,
  listSourceBots,
  readSourceAgent,
  readSourceChats,
  type SourceBot,
  sourceAgentKey,
} from './sourceBots';
import { openSource, type SourceFolder } from './sourceFolder';

/** The options of a previewed move. The move itself uses them again. */
export interface MovePlan {
  folder: string;
  /** The account to which the bots belonged in Kova. */
  owner: string;
  hasDays: boolean;
  /** Whether archived bots return to the list. */
  returnsArchived: boolean;
}

export const createMissingBotsError = () =>
  new ApiError(409, 'INVALID_SELECTION', 'These bots are no longer in Kova.');

function selectBots(bots: SourceBot[], selection: Input): SourceBot[] {
  const mode = selection.oneOf('mode', ['single_bot', 'selected_bots', 'department', 'all']);
  if (mode === 'all') return bots;
  if (mode === 'department') {
    const section = selection.text('section');
    return bots.filter(({ fields }) => getText(fields, 'section') === section);
  }
  const ids = mode === 'single_bot' ? [selection.text('bot_id')] : selection.texts('bot_ids');
  const chosen = bots.filter(({ id }) => ids.includes(id));
  return chosen.length === new Set(ids).size ? chosen : [];
}

/**
 * Archived bots return if the user has chosen them by name. Otherwise they only return if all of the
 * bots are archived, because a move that shows no bot would seem to have failed.
 */
function isReturnWanted(
  w: Workspace,
  source: SourceFolder,
  selection: Input,
  chosen: SourceBot[],
): boolean {
  if (selection.has('bot_id') || selection.has('bot_ids')) return true;
  return chosen.every(({ id }) => {
    const here = findImportedBot(w, sourceAgentKey(source, id));
    return here !== undefined && isArchived(w, here);
  });
}

/** Returns which bots delegate work to which, if at least one of them moves. */
function buildTeam(w: Workspace, source: SourceFolder, bots: SourceBot[], chosen: SourceBot[]) {
  const moving = new Set(chosen.map(({ id }) => id));
  const delegations = asRecords(source.manifest.delegations).filter(
    (one) => moving.has(getText(one, 'from')) || moving.has(getText(one, 'to')),
  );
  const directory = bots.map(({ id, fields }) => ({ id, name: getText(fields, 'name') }));
  const isHere = ({ id }: SourceBot) =>
    moving.has(id) || findImportedBot(w, sourceAgentKey(source, id));
  const here = new Set(bots.filter(isHere).map(({ id }) => id));
  return buildTeamGraph({ delegations, directory }, [], here).graph;
}

/** Reports for the preview that everything of a category can be moved. */
const fullCoverage = (count: number): CategoryCoverage =>
  categoryCoverage('complete', count, '', count);

function buildCoverage(agents: MigrationAgent[], chats: number, links: number) {
  const sum = (count: (agent: MigrationAgent) => number) =>
    agents.reduce((whole, agent) => whole + count(agent), 0);
  const apps = sum(({ connections }) => connections.length);
  const categories = {
    profile: fullCoverage(agents.length),
    memory: fullCoverage(sum(({ passport }) => passport.cards.length)),
    history: fullCoverage(chats),
    attachments: fullCoverage(0),
    skills: fullCoverage(sum(({ skills }) => skills.length)),
    routines: fullCoverage(sum(({ routines }) => routines.length)),
    // Connections cannot be moved. The user has to connect each service again.
    connections: apps > 0 ? categoryCoverage('unavailable', 0, '', apps) : fullCoverage(0),
    teams: fullCoverage(links),
  };
  return {
    overall: overallCoverage(categories),
    honest_label: '',
    categories,
    missing_reasons: [],
  };
}

/**
 * Returns everything that would move. The chats can be skipped, because the move reads them
 * again.
 */
export async function previewMove(
  w: Workspace,
  input: Input,
  skipsChats: boolean,
): Promise<PreviewedImport> {
  const source = await openSource(w, input.optionalText('source_dir', { max: 1024 }));
  const bots = await listSourceBots(source);
  const selection = input.record('selection');
  const chosen = selectBots(bots, selection);
  if (chosen.length === 0) throw createMissingBotsError();
  const plan: MovePlan = {
    folder: source.root,
    owner: sourceAgentKey(source, '').owner,
    hasDays: input.optionalFlag('include_daily_logs') ?? false,
    returnsArchived: isReturnWanted(w, source, selection, chosen),
  };
  const hasTeamMemory = input.optionalFlag('include_team_memory') ?? false;
  const agents: MigrationAgent[] = [];
  const chats: JsonItem[] = [];
  let chatCount = 0;
  for (const bot of chosen) {
    const agent = await readSourceAgent(source, bot, hasTeamMemory);
    agents.push(agent);
    chatCount += countSourceChats(bot, plan.hasDays);
    if (skipsChats) continue;
    for (const chat of await readSourceChats(w, source, bot, plan.hasDays)) {
      // Like a received document, this one refers to its chats by number.
      (agent.archive_threads as unknown[]).push(chats.push(chat) - 1);
    }
  }
  const graph = buildTeam(w, source, bots, chosen);
  const document: Fields = {
    format: MIGRATION_FORMAT,
    schema_version: 1,
    migration_id: `mig_${sealToken(w, 'move', plan)}`,
    created_at: w.clock.now(),
    source: {
      platform: 'openkova_local',
      channel: 'local_cache',
      source_account: plan.owner,
    },
    coverage: buildCoverage(agents, chatCount, graph.delegations.length),
    redaction_report: createRedactionCounter().report(),
    agents,
    team_graph: graph.delegations.length > 0 ? graph : undefined,
  };
  const redacted = redactExceptChats(readMigrationDocument(document) as MigrationDocument);
  const moved = redacted.agents.flatMap((agent): [MigrationAgent, string][] => {
    const botId = findImportedBot(w, sourceAgentKey(source, agent.source_agent_id));
    return botId ? [[agent, botId]] : [];
  });
  return {
    document: await calculateInSteps(disableKnownCards(w, redacted, new Map(moved))),
    chats,
  };
}
