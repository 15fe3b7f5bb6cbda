import type { Message } from '../../../engine/records/types';
import type { ToolStep } from '../../../shell/engineState/types';
import { redactActivityText, sanitizeToolName, stepSubject, subjectOf } from '../toolText';

/** A tool that a bot used, or a permission that it asked for. */
export interface ActivityEvent {
  id: string;
  at: number;
  tool: string;
  /** What was done and where, in words. */
  deed?: string;
  /** What it was about: the fact that was noted, or what the card has asked. */
  subject?: string;
  status: 'allowed' | 'denied' | 'asked' | 'running' | 'failed' | 'ran';
  meta: {
    origin: 'decision' | 'step';
    source?: string;
    via?: string;
    unattended?: true;
    durationMs?: number;
  };
  /** Of the card that asked for a permission. */
  requestId?: string;
  threadId?: string;
  botId?: string;
  botName?: string;
  origin: 'decision' | 'step';
}

const statuses = new Map<string, ActivityEvent['status']>([
  ['auto-approved', 'allowed'],
  ['user-approved', 'allowed'],
  ['review-would-approve', 'allowed'],
  ['auto-denied', 'denied'],
  ['user-denied', 'denied'],
  ['review-would-deny', 'denied'],
  ['user-undone', 'denied'],
  ['card-shown', 'asked'],
]);

const DECISION_SOURCES = [
  ...['rule', 'policy', 'user', 'auto', 'system', 'approval', 'engine', 'local', 'cloud', 'bot'],
  ...['mcp', 'builtin', 'shell', 'browser', 'computer', 'prompt', 'hook', 'routine', 'mode'],
  ...['card', 'allowlist', 'denylist', 'review'],
];

const DECISION_CHANNELS = [
  ...['chat', 'card', 'button', 'policy', 'rule', 'auto', 'telegram', 'slack', 'web', 'desktop'],
  ...['mobile', 'api', 'cron', 'routine', 'trigger', 'hook', 'cli', 'ui'],
];

const asText = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

function listed(value: unknown, list: string[]): string | undefined {
  const word = asText(value).toLowerCase();
  return list.includes(word) ? word : undefined;
}

export const decisionSource = (value: unknown) => listed(value, DECISION_SOURCES);
export const decisionChannel = (value: unknown) => listed(value, DECISION_CHANNELS);

const timeOf = (at: unknown) => (typeof at === 'number' ? at : Date.parse(asText(at)));

/** A question that was answered shows only its answer. */
export function decisionsToActivityEvents(decisions: Record<string, unknown>[]): ActivityEvent[] {
  const answered = new Set(
    decisions
      .filter(({ decision }) => asText(decision) !== 'card-shown')
      .map(({ requestId }) => asText(requestId))
      .filter(Boolean),
  );
  return decisions.flatMap((entry, index): ActivityEvent[] => {
    const status = statuses.get(asText(entry.decision));
    const requestId = asText(entry.requestId);
    const at = timeOf(entry.at);
    if (!status || !Number.isFinite(at)) return [];
    if (status === 'asked' && answered.has(requestId)) return [];
    const source = decisionSource(entry.source);
    const via = decisionChannel(entry.via);
    const [threadId, botId, botName] = [entry.threadId, entry.botId, entry.botName].map(asText);
    return [
      {
        id: `d:${requestId}:${index}:${at}`,
        at,
        tool: sanitizeToolName(entry.tool),
        status,
        meta: {
          origin: 'decision',
          ...(source && { source }),
          ...(via && { via }),
          ...(entry.unattended === true && { unattended: true }),
        },
        ...(requestId && { requestId }),
        ...(threadId && { threadId }),
        ...(botId && { botId }),
        ...(botName && { botName }),
        origin: 'decision',
      },
    ];
  });
}

/** Permissions with the words of their cards, as far as the conversation holds them. */
export function nameDecisions(decisions: ActivityEvent[], messages: Message[]): ActivityEvent[] {
  const cards = new Map(messages.map(({ card }) => [card?.requestId, card?.title]));
  return decisions.map((event) => {
    const subject = event.requestId && redactActivityText(cards.get(event.requestId));
    return subject ? { ...event, subject } : event;
  });
}

/** Of these tools the engine says in words what they did; what others were given may hold anything. */
const tellsItsDeed = /^(?:agent_browser_|mcp__|(?:bash|read|write)$)/;

/** Before its end a step has done nothing, and where it failed stands the reason. */
function readDeed(tool: string, words: string | undefined, hasWorked: boolean) {
  const isDeed = hasWorked && tellsItsDeed.test(tool) && !words?.startsWith(tool);
  const deed = isDeed && redactActivityText(words);
  return deed ? { deed } : {};
}

export function stepEventStatus({ status }: Pick<ToolStep, 'status'>): ActivityEvent['status'] {
  if (status === 'running') return 'running';
  return status === 'success' ? 'ran' : 'failed';
}

/** The steps of earlier turns, as the conversation keeps them. The running or latest turn tells its
 * own steps, and how long they took. */
export function earlierStepsToActivityEvents(
  messages: Message[],
  latest: ToolStep[],
  threadId: string,
  botId: string,
): ActivityEvent[] {
  const since = Math.min(...latest.map(({ startedAt }) => startedAt));
  return messages.flatMap(({ id, at, activity, tool }): ActivityEvent[] => {
    if (!activity || at >= since) return [];
    const subject = subjectOf({ activity, tool });
    return [
      {
        id: `m:${id}`,
        at,
        tool: sanitizeToolName(tool?.name ?? activity.name),
        ...readDeed(tool?.name ?? '', activity.name, !activity.failed),
        ...(subject && { subject }),
        status: activity.failed ? 'failed' : 'ran',
        meta: { origin: 'step' },
        threadId,
        botId,
        origin: 'step',
      },
    ];
  });
}

export function toolStepsToActivityEvents(
  steps: ToolStep[],
  threadId?: string,
  botId?: string,
): ActivityEvent[] {
  return steps.map((step) => {
    const durationMs = (step.endedAt ?? Number.NaN) - step.startedAt;
    // Where it failed stands the reason.
    const subject = step.status !== 'error' && stepSubject(step.title, step.detail);
    return {
      id: `s:${step.id}`,
      at: step.endedAt ?? step.startedAt,
      tool: sanitizeToolName(step.title),
      ...readDeed(step.title, step.detail, step.status === 'success'),
      ...(subject && { subject }),
      status: stepEventStatus(step),
      meta: { origin: 'step', ...(durationMs >= 0 && { durationMs }) },
      ...(threadId && { threadId }),
      ...(botId && { botId }),
      origin: 'step',
    };
  });
}
