/*
 * Builds two Markdown texts from the current state of the workspace: one on what the bots are
 * doing and what starts next, one on failures, models and limits. Both gather their sections
 * separately, turn lists into bullets with `asList`, and join the sections with blank lines. The
 * wording goes through `phrase`, and an empty section is either dropped or replaced by a sentence
 * that says so.
 */
import { phrase, sayTime } from '../../base/words/language';
import type { Workspace } from '../../context';
import { listBots } from '../../homes/bots/bots';
import { describeTeamMap } from '../../homes/bots/teamMap';
import { storageSize, usedBytes } from '../../homes/files/files';
import { listRoutines, listRuns } from '../../homes/routines/routines';
import { waitingThreads } from '../../homes/threads/threads';
import { practiceInstance } from '../../reach/models/practice';
import { listInstances } from '../../reach/models/providers';
import { describeSpendRules } from '../../reach/models/spendCaps';
import { sayCap } from './spending';

const DAY = 24 * 3600_000;
const MOST = 10;

const asList = (lines: string[]): string => lines.map((line) => `- ${line}`).join('\n');

/** What each bot does now, and what begins next by itself. */
export function describeWork(w: Workspace, ownThreadId: string): string {
  // Without the caller's own thread, a bot that is running only there, with nothing waiting,
  // counts as free.
  const running = describeTeamMap(w).running.filter(({ threadId }) => threadId !== ownThreadId);
  const waiting = [...waitingThreads(w).values()];
  const busy: string[] = [];
  const free: string[] = [];
  for (const { id, settings } of listBots(w).filter((bot) => !bot.settings.hidden)) {
    const name = `**${settings.name}**`;
    const work = running.filter(({ botId }) => botId === id).map(({ label }) => `“${label}”`);
    // The map has one value per waiting thread, the id of its bot, so equal ids add up to the
    // count.
    const count = waiting.filter((botId) => botId === id).length;
    if (work.length > 0)
      busy.push(phrase(w, '{name} works on {work}', { name, work: work.join(', ') }));
    // A bot can get both lines: with one running thread and two waiting ones, it is listed twice
    // as busy and not as free.
    if (count > 0) busy.push(phrase(w, '{name} waits for your answer ({count})', { name, count }));
    if (work.length + count === 0) free.push(name);
  }
  // Routines without a next run are dropped before sorting, which also rules out null for the
  // subtraction below.
  const next = listRoutines(w)
    .flatMap(({ name, nextRunAt }) => (nextRunAt === null ? [] : [{ name, nextRunAt }]))
    .sort((one, other) => one.nextRunAt - other.nextRunAt)
    .slice(0, 3)
    .map(({ name, nextRunAt }) => `**${name}**: ${sayTime(w, nextRunAt)}`);
  // The first two entries are `false` if their list is empty, and the filter below removes them.
  // The third is a text in either case.
  const parts = [
    busy.length > 0 && asList(busy),
    free.length > 0 && phrase(w, 'Free right now: {names}.', { names: free.join(', ') }),
    next.length > 0
      ? `${phrase(w, 'Next, by themselves:')}\n\n${asList(next)}`
      : phrase(w, 'Nothing is planned to begin by itself.'),
  ];
  return parts.filter(Boolean).join('\n\n');
}

/** The runs of the last week that came to nothing. */
function describeFailures(w: Workspace): string {
  const failed = listRuns(w, w.clock.now() - 7 * DAY)
    .filter(({ status }) => status === 'failed' || status === 'missed')
    .slice(0, MOST)
    .map(({ routineName, scheduledFor, error }) => {
      // Only a run without a stored error gets this sentence; an error is itself passed through
      // `phrase`.
      const reason = phrase(w, error ?? 'Tolva was not running then.');
      return `**${routineName}**, ${sayTime(w, scheduledFor)}: ${reason}`;
    });
  if (failed.length === 0) return phrase(w, 'No routine has failed in the last seven days.');
  return asList(failed);
}

/**
 * The fields read from a provider's snapshot. The cast below does not check them at run time.
 */
interface Snapshot {
  state: string;
  authenticated?: boolean;
  reason?: string;
}

/** The models that the user has connected, whatever the way. */
function describeModels(w: Workspace): string {
  // Only an explicit `false` hides an instance, so one that does not report `authenticated` is
  // still listed. The practice instance never counts as the user's own.
  const connected = listInstances(w)
    .map(({ instanceId, displayName, snapshot }) => ({
      isOwn: instanceId !== practiceInstance.instanceId,
      displayName,
      ...(snapshot as Snapshot),
    }))
    .filter(({ isOwn, authenticated }) => isOwn && authenticated !== false)
    .map(({ displayName, state, reason }) => {
      const isReady = state === 'available';
      return `**${displayName}**: ${isReady ? phrase(w, 'ready') : (reason ?? phrase(w, 'does not answer'))}`;
    });
  if (connected.length > 0) return asList(connected);
  return phrase(w, 'No model of your own is connected yet. You add one under “AI & Models”.');
}

function describeLimits(w: Workspace): string {
  const caps = describeSpendRules(w).caps.map((cap) => {
    const bot = listBots(w).find(({ id }) => id === cap.botId);
    // The rounded `percent` comes after the spread, so it wins over a field of that name from
    // `sayCap`.
    const values = { ...sayCap(w, cap), percent: Math.round(cap.percent) };
    const name = bot?.settings.name ?? phrase(w, 'All of Tolva');
    return `**${name}**: ${phrase(w, '{percent} % of {limit} used, until {time}', values)}`;
  });
  if (caps.length === 0) {
    caps.push(phrase(w, 'No spending cap is set. You set one under “Spending and limits”.'));
  }
  // Rounded up, unlike the caps: 1 byte used of 1000 gives 0.1 and shows as 1 %, so 0 % means that
  // nothing is stored.
  const percent = Math.ceil((usedBytes(w) / storageSize(w)) * 100);
  return asList([...caps, phrase(w, 'The file storage is {percent} % full.', { percent })]);
}

/** What has gone wrong lately, and how models and limits stand. */
export function describeHealth(w: Workspace): string {
  // The keys are both the titles and the texts given to `phrase`, and their order here is the
  // order of the sections.
  const parts = {
    Errors: describeFailures(w),
    'Models and subscriptions': describeModels(w),
    Limits: describeLimits(w),
  };
  return Object.entries(parts)
    .map(([title, text]) => `**${phrase(w, title)}**\n\n${text}`)
    .join('\n\n');
}
