import type { Message } from '../../../engine/records/types';
import type { ToolStep } from '../../../shell/engineState/types';
import { messageStepSubject, redactActivityText, sanitizeToolName, stepSubject } from '../toolText';

/** A tool call of a bot, or a permission request. */
export interface ActivityEvent {
  id: string;
  at: number;
  tool: string;
  /** A description of the finished action and its target. */
  actionText?: string;
  /** What the event is about, such as a saved fact or the title of a permission card. */
  subject?: string;
  status: 'allowed' | 'denied' | 'asked' | 'running' | 'failed' | 'ran';
  meta: {
    origin: 'decision' | 'step';
    source?: string;
    via?: string;
    unattended?: true;
    durationMs?: number;
  };
  /** The id of the permission request. */
  requestId?: string;
  threadId?: string;
  botId?: string;
  botName?: string;
  origin: 'decision' | 'step';
}

const decisionStatuses = new Map<string, ActivityEvent['status']>([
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

function readAllowed(value: unknown, list: string[]): string | undefined {
  const normalized = asText(value).toLowerCase();
  return list.includes(normalized) ? normalized : undefined;
}

export const decisionSource = (value: unknown) => readAllowed(value, DECISION_SOURCES);
export const decisionChannel = (value: unknown) => readAllowed(value, DECISION_CHANNELS);

const parseEventTime = (at: unknown) => (typeof at === 'number' ? at : Date.parse(asText(at)));

/**
 * Converts permission requests and decisions to events. A request that has been decided is shown
 * only once, with the decision.
 */
export function decisionsToActivityEvents(decisions: Record<string, unknown>[]): ActivityEvent[] {
  const answered = new Set(
    decisions
      .filter(({ decision }) => asText(decision) !== 'card-shown')
      .map(({ requestId }) => asText(requestId))
      .filter(Boolean),
  );
  return decisions.flatMap((entry, index): ActivityEvent[] => {
    const status = decisionStatuses.get(asText(entry.decision));
    const requestId = asText(entry.requestId);
    const at = parseEventTime(entry.at);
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

/**
 * Adds the titles of the permission cards to the decisions, if the loaded messages contain the
 * cards.
 */
export function addCardTitles(decisions: ActivityEvent[], messages: Message[]): ActivityEvent[] {
  const cards = new Map(messages.map(({ card }) => [card?.requestId, card?.title]));
  return decisions.map((event) => {
    const subject = event.requestId && redactActivityText(cards.get(event.requestId));
    return subject ? { ...event, subject } : event;
  });
}

/**
 * The engine writes a readable description for these tools. The details of other tools may
 * contain private data.
 */
const describedTools = /^(?:agent_browser_|mcp__|(?:bash|read|write)$)/;

/**
 * Returns the description of a successful step only. The details of a failed step contain the
 * error.
 */
function readActionText(tool: string, description: string | undefined, hasSucceeded: boolean) {
  const isReadable = hasSucceeded && describedTools.test(tool) && !description?.startsWith(tool);
  const actionText = isReadable && redactActivityText(description);
  return actionText ? { actionText } : {};
}

export function stepEventStatus({ status }: Pick<ToolStep, 'status'>): ActivityEvent['status'] {
  if (status === 'running') return 'running';
  return status === 'success' ? 'ran' : 'failed';
}

/**
 * Converts the steps of earlier turns, which are stored as messages. The latest turn is left out,
 * because `latest` has its steps with their durations.
 */
export function earlierStepsToActivityEvents(
  messages: Message[],
  latest: ToolStep[],
  threadId: string,
  botId: string,
): ActivityEvent[] {
  const since = Math.min(...latest.map(({ startedAt }) => startedAt));
  return messages.flatMap(({ id, at, activity, tool }): ActivityEvent[] => {
    if (!activity || at >= since) return [];
    const subject = messageStepSubject({ activity, tool });
    return [
      {
        id: `m:${id}`,
        at,
        tool: sanitizeToolName(tool?.name ?? activity.name),
        ...readActionText(tool?.name ?? '', activity.name, !activity.failed),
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
    // The details of a failed step contain the error.
    const subject = step.status !== 'error' && stepSubject(step.title, step.detail);
    return {
      id: `s:${step.id}`,
      at: step.endedAt ?? step.startedAt,
      tool: sanitizeToolName(step.title),
      ...readActionText(step.title, step.detail, step.status === 'success'),
      ...(subject && { subject }),
      status: stepEventStatus(step),
      meta: { origin: 'step', ...(durationMs >= 0 && { durationMs }) },
      ...(threadId && { threadId }),
      ...(botId && { botId }),
      origin: 'step',
    };
  });
}
