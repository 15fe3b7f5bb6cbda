/*
 * Reports which schedules are paused in Kova, and starts the routines of a moved bot here. The two
 * functions do not call each other: activation relies on the confirmation in the request and does
 * not read Kova's folder. The list of waiting routines in the bot's record decides what is
 * started, and it is saved again with those that still have no next run.
 */
import { ApiError } from '../../base/http/apiError';
import { asFields, type Input } from '../../base/http/input';
import type { Workspace } from '../../context';
import { changeRoutine, listRoutines, type Routine } from '../../workspaces/routines/routines';
import { unarchiveBot } from '../importedAgents';
import { describeMovedBot, requireMovedBot, saveMovedBot } from './movedBots';
import { listSourceBots, schedulesOf } from './sourceBots';
import { openSource } from './sourceFolder';

/** Returns whether the schedules of moved bots are still active in Kova, Tolva's predecessor. */
export async function readSchedulePauses(w: Workspace, folder: string) {
  const source = await openSource(w, folder).catch((error) => {
    // A folder that cannot be opened is a normal answer here, while unexpected errors are passed
    // on.
    if (error instanceof ApiError) return null;
    throw error;
  });
  if (!source) return { source_dir_available: false, source_paused_detected: false, bots: [] };
  const state = asFields(await source.readRecord('schedules.json'));
  const own = asFields(state.bots);
  const isAllPaused = state.paused === true;
  const bots = (await listSourceBots(source)).map((bot) => {
    // The pause of the whole app outweighs that of a bot. A bot without an entry counts as
    // running.
    const isPaused = isAllPaused || asFields(own[bot.id]).paused === true;
    return {
      source_bot_id: bot.id,
      paused_detected: isPaused,
      active_routines_count: isPaused ? 0 : schedulesOf(bot).length,
    };
  });
  return { source_dir_available: true, source_paused_detected: isAllPaused, bots };
}

const nameOf = ({ id, name }: Routine) => ({ id, name });

/**
 * Activates the schedules of a bot that was moved from Kova. The user must have confirmed that
 * they are paused there, or that both apps may run them.
 */
export function activateMovedBot(w: Workspace, input: Input) {
  const botId = input.text('bot_id');
  const moved = requireMovedBot(w, botId);
  const mode = input.optionalOneOf('mode', ['exclusive', 'parallel_both']) ?? 'exclusive';
  // Each mode has its own flag, so a confirmed pause does not permit running in both apps.
  const confirmation = mode === 'exclusive' ? 'confirmed_source_paused' : 'allow_parallel';
  if (input.optionalFlag(confirmation) !== true) {
    throw new ApiError(400, 'CONFIRMATION_REQUIRED', "This needs the user's approval.");
  }
  return w.db.transaction(() => {
    unarchiveBot(w, botId);
    // Routines that have been deleted since the move drop out here.
    const waiting = listRoutines(w).filter(({ id }) => moved.waiting.includes(id));
    // They are switched on first, because the result shows whether there is a next run.
    const started = waiting.map(({ id }) => changeRoutine(w, id, { isEnabled: true }));
    // The first pass collects those with a next run, the second those without.
    const [running, neverDue] = [true, false].map((runs) =>
      started.filter(({ nextRunAt }) => (nextRunAt !== null) === runs),
    ) as [Routine[], Routine[]];
    // A routine without a next run would only look active.
    for (const { id } of neverDue) changeRoutine(w, id, { isEnabled: false });
    const active = {
      ...moved,
      stage: 'active_in_tolva' as const,
      mode,
      waiting: neverDue.map(({ id }) => id),
      activatedAt: w.clock.now(),
    };
    saveMovedBot(w, botId, active);
    return {
      bot_id: botId,
      shadow_cutover: describeMovedBot(w, active),
      activated_routines: running.map(nameOf),
      kept_paused_routines: neverDue.map(nameOf),
      warnings: neverDue.map(nameOf),
    };
  });
}
