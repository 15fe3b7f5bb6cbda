/*
 * Writes the status reports of the workspace as Markdown in the user's language. describeWork
 * sorts the visible bots into busy and free and adds the next routines, while describeHealth joins
 * three sections on failed runs, models and limits. Each section has a sentence of its own for the
 * case that there is nothing to list, so a report never has an empty part. Names pass through
 * toMarkdown before they are set in bold.
 */
import { toMarkdown } from '../../../src/engine/toMarkdown';
import { formatTime, translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { practiceInstance } from '../../integrations/models/practice';
import { listInstances } from '../../integrations/models/providers';
import { describeSpendRules } from '../../integrations/models/spendCaps';
import { listBots } from '../../workspaces/bots/bots';
import { describeTeamMap } from '../../workspaces/bots/teamMap';
import { storageLimit, usedBytes } from '../../workspaces/files/files';
import { listRoutines, listRuns } from '../../workspaces/routines/routines';
import { findWaitingThreads } from '../../workspaces/threads/threads';
import { formatCap } from './requireWithinCaps';

const DAY = 24 * 3600_000;
const MAX_FAILURES = 10;

const formatList = (lines: string[]): string => lines.map((line) => `- ${line}`).join('\n');

/** Lists what each bot is doing and which routines run next. */
export function describeWork(w: Workspace, ownThreadId: string): string {
  // Leaves out the thread that asks; otherwise the answering bot would list itself as working on
  // this very question.
  const running = describeTeamMap(w).running.filter(({ threadId }) => threadId !== ownThreadId);
  const waiting = [...findWaitingThreads(w).values()];
  const busy: string[] = [];
  const free: string[] = [];
  for (const { id, settings } of listBots(w).filter((bot) => !bot.settings.hidden)) {
    const name = `**${toMarkdown(settings.name)}**`;
    const work = running
      .filter(({ botId }) => botId === id)
      .map(({ label }) => `“${toMarkdown(label)}”`);
    // There is one entry for each waiting thread, so a bot with open questions in two threads gets
    // the count 2.
    const count = waiting.filter((botId) => botId === id).length;
    if (work.length > 0)
      busy.push(translate(w, '{name} is working on {work}', { name, work: work.join(', ') }));
    // Not an alternative to the check above: a bot with one running and two waiting threads gets
    // both lines, and only one with neither counts as free.
    if (count > 0)
      busy.push(translate(w, '{name} is waiting for your answer ({count})', { name, count }));
    if (work.length + count === 0) free.push(name);
  }
  // Routines without a next run drop out before sorting; the three soonest remain.
  const next = listRoutines(w)
    .flatMap(({ name, nextRunAt }) => (nextRunAt === null ? [] : [{ name, nextRunAt }]))
    .sort((one, other) => one.nextRunAt - other.nextRunAt)
    .slice(0, 3)
    .map(({ name, nextRunAt }) => `**${toMarkdown(name)}**: ${formatTime(w, nextRunAt)}`);
  const parts = [
    busy.length > 0 && formatList(busy),
    free.length > 0 && translate(w, 'Free right now: {names}.', { names: free.join(', ') }),
    next.length > 0
      ? `${translate(w, 'Coming up automatically:')}\n\n${formatList(next)}`
      : translate(w, 'Nothing is scheduled.'),
  ];
  // Drops the parts that are false. The part about routines always has text, so the result is
  // never empty.
  return parts.filter(Boolean).join('\n\n');
}

/** Lists the failed and missed runs of the last seven days. */
function describeFailures(w: Workspace): string {
  // The limit of ten applies after filtering, so successful runs do not use it up.
  const failed = listRuns(w, w.clock.now() - 7 * DAY)
    .filter(({ status }) => status === 'failed' || status === 'missed')
    .slice(0, MAX_FAILURES)
    .map(({ routineName, scheduledFor, error }) => {
      // A run without an error text is explained as one that fell into a time when the app was not
      // running.
      const reason = translate(w, error ?? 'Tolva was not running then.');
      return `**${toMarkdown(routineName)}**, ${formatTime(w, scheduledFor)}: ${reason}`;
    });
  if (failed.length === 0) return translate(w, 'No routine has failed in the last seven days.');
  return formatList(failed);
}

interface Snapshot {
  state: string;
  /**
   * Only an explicit false takes an instance off the list; one that does not say is still shown.
   */
  authenticated?: boolean;
  reason?: string;
}

function describeModels(w: Workspace): string {
  // The built-in practice instance is left out, so a workspace with nothing else is told that no
  // model is connected.
  const connected = listInstances(w)
    .map(({ instanceId, displayName, snapshot }) => ({
      isOwn: instanceId !== practiceInstance.instanceId,
      displayName,
      ...(snapshot as Snapshot),
    }))
    .filter(({ isOwn, authenticated }) => isOwn && authenticated !== false)
    .map(({ displayName, state, reason }) => {
      const isReady = state === 'available';
      return `**${toMarkdown(displayName)}**: ${isReady ? translate(w, 'ready') : (reason ?? translate(w, 'does not answer'))}`;
    });
  if (connected.length > 0) return formatList(connected);
  return translate(
    w,
    'You have not connected a model of your own yet. You can add one under “AI & Models”.',
  );
}

function describeLimits(w: Workspace): string {
  const caps = describeSpendRules(w).caps.map((cap) => {
    const bot = listBots(w).find(({ id }) => id === cap.botId);
    const values = { ...formatCap(w, cap), percent: Math.round(cap.percent) };
    // A cap that matches no bot is shown as one for the whole app.
    const name = bot?.settings.name ?? translate(w, 'All of Tolva');
    return `**${toMarkdown(name)}**: ${translate(w, '{percent}% of {limit} used, resets on {time}', values)}`;
  });
  if (caps.length === 0) {
    // Goes into the same list, so the storage line follows whether or not there are caps.
    caps.push(translate(w, 'No spending cap is set. You can set one under “Spending and limits”.'));
  }
  // Rounded up, so that a little use does not read as none: 1 byte of 1000 is 0.1 and shows as 1%.
  const percent = Math.ceil((usedBytes(w) / storageLimit(w)) * 100);
  return formatList([...caps, translate(w, 'The file storage is {percent}% full.', { percent })]);
}

/** Describes recent errors, connected models, spending caps and storage. */
export function describeHealth(w: Workspace): string {
  // The keys are the titles to translate, and their order is the order of the sections.
  const parts = {
    Errors: describeFailures(w),
    'Models and subscriptions': describeModels(w),
    Limits: describeLimits(w),
  };
  return Object.entries(parts)
    .map(([title, text]) => `**${translate(w, title)}**\n\n${text}`)
    .join('\n\n');
}
