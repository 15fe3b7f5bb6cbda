/*
 * Adds the bots of a team file to a workspace. A subprocess turns the file into lines of JSON: a
 * summary first, then the parts, where a bot has to come before its skills, notes and routines.
 * The parts are added one by one, and each belongs to the last bot before it. One result object is
 * filled along the way, and the bots are published after the last part. The whole run holds the
 * import lock of the account.
 */
import { MAIN_NOTE } from '../../src/engine/memoryPaths';
import { ApiError } from '../base/http/apiError';
import { createPacer } from '../base/letOthersPass';
import { readInSubprocess, UnreadableError } from '../base/readInSubprocess';
import type { Workspace } from '../context';
import { publishBot, requireBot } from '../workspaces/bots/bots';
import { changeNote, MAIN_NOTE_LIMIT, truncateText } from '../workspaces/memory/memory';
import { createRoutine, type Routine } from '../workspaces/routines/routines';
import { requireBelowLimit } from '../workspaces/settings/limits';
import { addBotsInSteps } from './addBotsInSteps';
import {
  createSkillImporter,
  type ImportedBotDefaults,
  importAgent,
  readBotDefaults,
} from './importAgent';
import { findImportedBot, saveImportedAgent } from './importedAgents';
import { hasNextRun } from './importedSchedules';
import { withImportLock } from './importLock';
import { readOrigin } from './kova/moveBots';
import { MAX_MAIN_NOTE_BYTES, type TeamPart, type TeamSummary } from './readTeam';
import { writeStartingMemory, writeTopic } from './startingMemory';

const MAKER = 'package';
const READ_TIMEOUT = 60_000;

/** Returns a function that adds the parts of a new bot. It returns the routines that it creates. */
function createPartImporter(w: Workspace, botId: string) {
  // Each new bot needs its own importer, because the count of skills and the last notes live in
  // this closure and have to start afresh.
  const addSkill = createSkillImporter(w, botId, MAKER);
  let skillCount = 0;
  /** The number of the last note about each topic. */
  const lastNotes = new Map<string, number>();
  return (part: Exclude<TeamPart, { as: 'bot' }>): Routine | undefined => {
    if (part.as === 'skill') addSkill(part.skill, ++skillCount);
    else if (part.as === 'mainNote') {
      // Replaces the usual limits for lines and bytes with those of an import, and keeps the other
      // fields.
      const limit = { ...MAIN_NOTE_LIMIT, maxLines: 10_000, maxBytes: MAX_MAIN_NOTE_BYTES };
      const text = truncateText(part.text, limit);
      changeNote(w, botId, { path: MAIN_NOTE, text, actor: 'user' });
    } else if (part.as === 'topic') {
      const { name, lines } = part;
      // A topic can come in several parts. The number of the note where the last one ended goes
      // back in, so that the next part continues there. For the first part it is undefined.
      lastNotes.set(name, writeTopic(w, botId, name, lines, lastNotes.get(name)));
    } else if (part.as === 'cards') Array.from(writeStartingMemory(w, botId, part.cards, MAKER));
    else if (hasNextRun(w, part.schedule)) {
      const { name, prompt, schedule } = part;
      return createRoutine(w, { botId, name, prompt, schedule, isEnabled: false });
    }
    // A routine without a next run ends here too. The caller tells it from the other parts by its
    // kind and lists it as skipped.
    return undefined;
  };
}

interface ImportedTeam {
  bots: { id: string; name: string }[];
  routines: Pick<Routine, 'id' | 'name'>[];
  offeredSkills: string[];
  /** Routines that no new bot could take over. */
  skipped: { name: string }[];
}

function* addTeam(
  w: Workspace,
  lines: string[],
  defaults: ImportedBotDefaults,
  team: ImportedTeam,
  createdIds: string[],
): Generator<void> {
  // Undefined before the first bot and after a bot that is known already, so that the parts that
  // follow are not added to any bot.
  let importPart: ReturnType<typeof createPartImporter> | undefined;
  for (const line of lines) {
    const part: TeamPart = JSON.parse(line);
    if (part.as === 'skill') team.offeredSkills.push(part.skill.name);
    if (part.as === 'bot') {
      const origin = readOrigin(w, part.movedFrom);
      // An origin that was saved before leads to the existing bot. It appears in the result, but
      // its routines are neither created nor listed as skipped. Without an origin, the bot is new
      // each time.
      const known = origin && findImportedBot(w, origin);
      const bot = known ? requireBot(w, known) : importAgent(w, part.agent, defaults, part.color);
      // Filled while the bots appear, so the ids of the new ones are there even if a later line
      // throws. Bots that existed before stay out of it.
      if (!known) createdIds.push(bot.id);
      if (origin && !known) saveImportedAgent(w, origin, bot.id);
      importPart = known ? undefined : createPartImporter(w, bot.id);
      team.bots.push({ id: bot.id, name: bot.settings.name });
    } else if (importPart) {
      const routine = importPart(part);
      if (routine) team.routines.push({ id: routine.id, name: routine.name });
      else if (part.as === 'routine') team.skipped.push({ name: part.name });
    }
    yield;
  }
}

async function readParts({ settings, accountId }: Workspace, content: Uint8Array) {
  const reading = { as: 'team', accountId, content, within: READ_TIMEOUT } as const;
  const read = await readInSubprocess(settings.readerPath, reading).catch((error: unknown) => {
    if (!(error instanceof UnreadableError)) throw error;
    throw new ApiError(413, 'too_large', error.message);
  });
  // The output must not end with a line break, because each further line goes to JSON.parse, which
  // throws on an empty one.
  const [first = '', ...lines] = read.split('\n');
  const summary: TeamSummary = JSON.parse(first);
  if (!summary.refusal) return { ...summary, lines };
  const { status, code, message, field } = summary.refusal;
  throw new ApiError(status, code, message, field);
}

/**
 * Adds the bots of a package or of a backup to the existing ones. Their skills are switched off
 * until the user has checked them, and their routines are paused. Large teams take a while, so
 * they are added in small steps.
 */
export const importTeam = (w: Workspace, content: Uint8Array): Promise<ImportedTeam> =>
  withImportLock(w, async () => {
    // Reading, counting and adding happen under one lock, so no other import of the account can
    // add bots between the check of the limit and the last step.
    const { newBotCount, strayRoutines, lines } = await readParts(w, content);
    const defaults = readBotDefaults(w);
    // Asks as if only the last new bot were still to come: with 8 bots and 3 new ones, the count
    // to check is 10. A file whose bots all exist already needs no room.
    if (newBotCount > 0) requireBelowLimit(w, 'maxBots', defaults.botCount + newBotCount - 1);
    const team: ImportedTeam = { bots: [], routines: [], offeredSkills: [], skipped: [] };
    await addBotsInSteps(w, (createdIds) => addTeam(w, lines, defaults, team, createdIds));
    // An error while adding ends the import above, so no bot of a failed import gets published.
    const pace = createPacer();
    for (const { id } of team.bots) {
      publishBot(w, id);
      await pace();
    }
    team.skipped.push(...strayRoutines.map((name) => ({ name })));
    return team;
  });
