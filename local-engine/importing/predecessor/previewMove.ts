/*
 * Builds the document that shows what a move of the chosen bots would bring. previewMove opens the
 * folder, picks the bots, reads each with its memory and, unless isShort is set, its chats, then
 * adds the team graph and the coverage. Folder and options are sealed into the migration id, by
 * which moveBot later repeats the reading under the same conditions.
 */
import { categoryCoverage, overallCoverage } from '../../../src/engine/migration/buildDocument';
import { clearDocument } from '../../../src/engine/migration/clearDocument';
import {
  type CategoryCoverage,
  MIGRATION_FORMAT,
  type MigrationAgent,
  type MigrationDocument,
} from '../../../src/engine/migration/document';
import { parseItem } from '../../../src/engine/migration/jsonItems';
import { readMigrationDocument, readThread } from '../../../src/engine/migration/readDocument';
import { createRedactionCounter } from '../../../src/engine/migration/redaction';
import { buildTeamGraph } from '../../../src/engine/migration/teamGraph';
import { type Fields, type Input, recordsIn, textIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { findImported } from '../importedAgents';
import { sealNote } from './sealedNote';
import {
  countSourceChats,
  keyInSource,
  listSourceBots,
  readSourceAgent,
  readSourceChats,
  type SourceBot,
} from './sourceBots';
import { openSource, type SourceFolder } from './sourceFolder';

/** What was looked at and is then moved. */
export interface MovePlan {
  /**
   * The resolved root, so that the move opens this very folder even if the user named none.
   */
  folder: string;
  /** The account of its bots. */
  owner: string;
  hasTeamMemory: boolean;
  hasDays: boolean;
}

export const goneFromSource = () =>
  new Refusal(409, 'INVALID_SELECTION', 'These bots are no longer in Kova.');

function choose(bots: SourceBot[], selection: Input): SourceBot[] {
  const mode = selection.oneOf('mode', ['single_bot', 'selected_bots', 'department', 'all']);
  if (mode === 'all') return bots;
  // A section without bots gives an empty choice, which previewMove refuses.
  if (mode === 'department') {
    const section = selection.text('section');
    return bots.filter(({ fields }) => textIn(fields, 'section') === section);
  }
  const ids = mode === 'single_bot' ? [selection.text('bot_id')] : selection.texts('bot_ids');
  const chosen = bots.filter(({ id }) => ids.includes(id));
  // Repeated ids count once, so a, a and b expect two bots. If one is missing, the whole choice is
  // empty and gets refused, rather than moving only a part of what was asked for.
  return chosen.length === new Set(ids).size ? chosen : [];
}

/** Who hands work to whom, as far as one of them moves. */
function readTeam(w: Workspace, source: SourceFolder, bots: SourceBot[], chosen: SourceBot[]) {
  const moving = new Set(chosen.map(({ id }) => id));
  // One moving end is enough: if only a moves, the links a to b and b to a stay, and b to c goes.
  const delegations = recordsIn(source.head.delegations).filter(
    (one) => moving.has(textIn(one, 'from')) || moving.has(textIn(one, 'to')),
  );
  // Lists all bots of the source and not just the chosen ones, since a link that stays can end at
  // one that does not move.
  const directory = bots.map(({ id, fields }) => ({ id, name: textIn(fields, 'name') }));
  // A bot counts as here if it moves now or was imported before, so a link to an earlier arrival
  // finds both ends.
  const isHere = ({ id }: SourceBot) => moving.has(id) || findImported(w, keyInSource(source, id));
  const here = new Set(bots.filter(isHere).map(({ id }) => id));
  return buildTeamGraph({ delegations, directory }, [], here).graph;
}

/** A category of which everything comes over. */
const all = (count: number): CategoryCoverage => categoryCoverage('complete', count, '', count);

function coverageOf(agents: MigrationAgent[], chats: number, links: number) {
  // Adds one figure over all agents: 3 and 4 cards make 7.
  const sum = (count: (agent: MigrationAgent) => number) =>
    agents.reduce((whole, agent) => whole + count(agent), 0);
  // A single connection is enough to make its category unavailable; with none it is complete with
  // a count of 0.
  const apps = sum(({ connections }) => connections.length);
  const categories = {
    profile: all(agents.length),
    memory: all(sum(({ passport }) => passport.cards.length)),
    history: all(chats),
    attachments: all(0),
    skills: all(sum(({ skills }) => skills.length)),
    routines: all(sum(({ routines }) => routines.length)),
    // Each is connected again.
    connections: apps > 0 ? categoryCoverage('unavailable', 0, '', apps) : all(0),
    teams: all(links),
  };
  return {
    overall: overallCoverage(categories),
    honest_label: '',
    categories,
    missing_reasons: [],
  };
}

/** Everything that would move. The words of the chats can be left out: they are read anew then. */
export async function previewMove(
  w: Workspace,
  input: Input,
  isShort: boolean,
): Promise<MigrationDocument> {
  const source = await openSource(w, input.optionalText('source_dir', { max: 1024 }));
  const bots = await listSourceBots(source);
  const chosen = choose(bots, input.record('selection'));
  if (chosen.length === 0) throw goneFromSource();
  // Made before the agents are read, because readSourceAgent takes hasTeamMemory from it. A flag
  // that is not given counts as false.
  const plan: MovePlan = {
    folder: source.root,
    owner: keyInSource(source, '').owner,
    hasTeamMemory: input.optionalFlag('include_team_memory') ?? false,
    hasDays: input.optionalFlag('include_daily_logs') ?? false,
  };
  const agents: MigrationAgent[] = [];
  let chats = 0;
  for (const bot of chosen) {
    const agent = await readSourceAgent(source, bot, plan);
    agents.push(agent);
    // Counted by file names before the short form skips the reading, so both forms report the same
    // number. Chats that turn out unreadable are included.
    chats += countSourceChats(bot, plan.hasDays);
    if (isShort) continue;
    for (const chat of await readSourceChats(w, source, bot, plan.hasDays)) {
      // A chat that gives no thread is left out of the document but stays in the count.
      const thread = readThread(parseItem(chat), bot.id);
      if (thread) agent.archive_threads.push(thread);
    }
  }
  const graph = readTeam(w, source, bots, chosen);
  // The migration id holds the sealed plan itself, so the engine keeps no record of a preview. A
  // team graph without links is left out.
  const document: Fields = {
    format: MIGRATION_FORMAT,
    schema_version: 1,
    migration_id: `mig_${sealNote(w, 'move', plan)}`,
    created_at: w.clock.now(),
    source: {
      platform: 'openkova_local',
      channel: 'local_cache',
      source_account: plan.owner,
    },
    coverage: coverageOf(agents, chats, graph.delegations.length),
    redaction_report: createRedactionCounter().report(),
    agents,
    team_graph: graph.delegations.length > 0 ? graph : undefined,
  };
  return clearDocument(readMigrationDocument(document) as MigrationDocument);
}
