/*
 * Hands the schedules of a moved bot over from the source app to this engine. readPauses reports
 * what stands still in the source folder; activateMoved does not consult it and goes by the
 * confirmation in its input. It then wakes the bot, enables the waiting routines and saves the new
 * stage in one transaction, so a failure leaves none of it half done.
 */
import { asFields, type Input } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { changeRoutine, listRoutines, type Routine } from '../../homes/routines/routines';
import { wakeBot } from '../importedAgents';
import { describeMoved, needMoved, saveMoved } from './movedBots';
import { listSourceBots, schedulesOf } from './sourceBots';
import { openSource } from './sourceFolder';

/** Whether the schedules still run in the predecessor app. */
export async function readPauses(w: Workspace, folder: string) {
  // A refusal, such as no folder found, becomes an answer that the source is not available; other
  // errors go on to the caller.
  const source = await openSource(w, folder).catch((error) => {
    if (error instanceof Refusal) return null;
    throw error;
  });
  if (!source) return { source_dir_available: false, source_paused_detected: false, bots: [] };
  const state = asFields(await source.readRecord('schedules.json'));
  const own = asFields(state.bots);
  const isAllPaused = state.paused === true;
  const bots = (await listSourceBots(source)).map((bot) => {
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

/** Lets the schedules of a moved bot run here: after its user has said that they stand still there, or
 * that both shall run. */
export function activateMoved(w: Workspace, input: Input) {
  const botId = input.text('bot_id');
  const moved = needMoved(w, botId);
  const mode = input.optionalOneOf('mode', ['exclusive', 'parallel_both']) ?? 'exclusive';
  // Each mode has its own flag, so confirmed_source_paused alone does not allow parallel_both.
  const yes = mode === 'exclusive' ? 'confirmed_source_paused' : 'allow_parallel';
  if (input.optionalFlag(yes) !== true) {
    throw new Refusal(400, 'CONFIRMATION_REQUIRED', 'This needs the yes of the user.');
  }
  return w.db.transaction(() => {
    wakeBot(w, botId);
    const waiting = listRoutines(w).filter(({ id }) => moved.waiting.includes(id));
    const started = waiting.map(({ id }) => changeRoutine(w, id, { isEnabled: true }));
    // Splits by whether enabling gave a next run: times 100, null and 200 make two running and one
    // without.
    const [running, without] = [true, false].map((runs) =>
      started.filter(({ nextRunAt }) => (nextRunAt !== null) === runs),
    ) as [Routine[], Routine[]];
    // One that never comes due would only look as if it ran.
    for (const { id } of without) changeRoutine(w, id, { isEnabled: false });
    // What was switched off again stays in waiting, so a later activation tries it once more. Ids
    // whose routine no longer exists drop out, because the list was filtered from the present
    // routines.
    const active = {
      ...moved,
      stage: 'active_in_tolva' as const,
      mode,
      waiting: without.map(({ id }) => id),
      activatedAt: w.clock.now(),
    };
    saveMoved(w, botId, active);
    return {
      bot_id: botId,
      shadow_cutover: describeMoved(w, active),
      activated_routines: running.map(nameOf),
      kept_paused_routines: without.map(nameOf),
      warnings: without.map(nameOf),
    };
  });
}
