/*
 * Tells the user about runs that have failed or were missed. saveRun calls reportRun after each
 * store, whatever the status, so the choice of what to report is made here. The status picks the
 * text, and reportIncident gets it together with the values to fill in.
 */
import type { Workspace } from '../../context';
import { listBots } from '../bots/bots';
import { reportIncident } from '../threads/incidents';
import type { Run } from './routines';

export const findBotName = (w: Workspace, botId: string): string | undefined =>
  listBots(w).find(({ id }) => id === botId)?.settings.name;

const reportTexts: Partial<Record<Run['status'], string>> = {
  failed:
    '**{name}** has failed ({bot}, {time}): {reason}\n\nYou can start it again under “Automations”.',
  missed:
    '**{name}** did not run ({bot}, {time}), because Tolva was not running then.\n\nYou can start it now under “Automations”.',
};

/** Only routines can be started again. An event that has started a bot happens once. */
const FAILED_EVENT =
  '**{name}** has failed ({bot}, {time}): {reason}\n\n[See the run](tolva://chat/{botId}/{threadId})';

const isRoutine = ({ db, accountId }: Workspace, id: string): boolean =>
  db.first('SELECT 1 FROM routines WHERE id = ? AND accountId = ?', id, accountId) !== undefined;

/** Reports a failed or missed run to the user, who may not have seen it. */
export function reportRun(w: Workspace, run: Run): void {
  const { routineId, routineName: name, botId, threadId, scheduledFor, status, error = '' } = run;
  const [text, bot] = [reportTexts[status], findBotName(w, botId)];
  // A status without a text, such as completed, ends here, and so does a run whose bot listBots
  // does not return.
  if (!text || !bot) return;
  const isInInbox = threadId !== undefined;
  // A run in a thread whose routineId matches no routine of the account counts as an event, so its
  // text links to the thread.
  const isEvent = isInInbox && !isRoutine(w, routineId);
  const place = isEvent && { botId: { text: botId }, threadId: { text: threadId } };
  const values = { name, bot, time: [scheduledFor], reason: { text: error }, ...place };
  const cause = `${status}:${routineId}`;
  reportIncident(w, { cause, text: isEvent ? FAILED_EVENT : text, values, isInInbox });
}
