/*
 * Checks how permission decisions, stored messages and live tool steps become events of one common
 * shape. Plain objects stand in for engine data, some with missing or malformed values. The
 * expectations cover which entries are dropped, how time and status are derived, and which texts
 * may appear.
 */
import { describe, expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import type { ToolStep } from '../../../shell/engineState/types';
import {
  decisionsToActivityEvents,
  earlierStepsToActivityEvents,
  nameDecisions,
  toolStepsToActivityEvents,
} from './index';

describe('permission decisions', () => {
  const decide = (values: Record<string, unknown>) => ({
    decision: 'auto-approved',
    at: 5,
    ...values,
  });

  // The id ` r1 ` is trimmed, so it answers the first card, which disappears. A card without an id
  // can't be matched to an answer and stays “asked”.
  it('appear once when they are answered, and as “asked” while they are open', () => {
    const events = decisionsToActivityEvents([
      decide({ decision: 'card-shown', requestId: 'r1' }),
      decide({ decision: 'user-approved', requestId: ' r1 ' }),
      decide({ decision: 'card-shown', requestId: 'r2' }),
      decide({ decision: 'card-shown' }),
    ]);
    expect(events.map(({ status }) => status)).toEqual(['allowed', 'asked', 'asked']);
    // The ids contain the position in the list, which keeps entries with equal times and no
    // request id distinct.
    expect(new Set(events.map(({ id }) => id)).size).toBe(3);
  });

  // The source is trimmed and converted to lower case before it is compared with the allowed list;
  // an unlisted channel is left out. The entries with an unreadable time or an unknown decision
  // produce no event.
  it('contain only values that are known to be harmless', () => {
    const [event] = decisionsToActivityEvents([
      decide({ at: '2026-05-01T10:00:00Z', tool: 'my_api_key', source: ' Policy ', via: 'pigeon' }),
      decide({ at: 'yesterday' }),
      decide({ decision: 'maybe' }),
    ]);
    expect(event).toEqual({
      id: `d::0:${Date.UTC(2026, 4, 1, 10)}`,
      at: Date.UTC(2026, 4, 1, 10),
      tool: 'tool',
      status: 'allowed',
      meta: { origin: 'decision', source: 'policy' },
      origin: 'decision',
    });
  });
});

it('the events of tool steps contain the end time and the duration', () => {
  const step = (values: Partial<ToolStep>): ToolStep => ({
    id: 's',
    title: 'bash · ls',
    status: 'success',
    startedAt: 10,
    ...values,
  });
  const steps = [
    step({ endedAt: 30 }),
    step({ endedAt: 5, status: 'cancelled' }),
    step({ status: 'running' }),
  ];
  const events = toolStepsToActivityEvents(steps, 't', 'b');
  // An event is placed at its end, or at its start while it is running. The first step takes 30 -
  // 10 = 20 ms. The second would take -5 ms, so its duration is omitted, as it is for the step
  // without an end.
  expect(events.map(({ at, tool, status, meta }) => [at, tool, status, meta.durationMs])).toEqual([
    [30, 'bash', 'ran', 20],
    [5, 'bash', 'failed', undefined],
    [10, 'bash', 'running', undefined],
  ]);
});

it('combines the steps of earlier turns with the live steps of the latest turn', () => {
  const message = (id: string, at: number, failed = false) =>
    ({ id, at, activity: { name: 'agent_browser_open · a.example', failed } }) as Message;
  const messages = [message('a', 5), message('b', 9, true), { id: 'text', at: 9 } as Message];
  const read = (latest: ToolStep[]) =>
    earlierStepsToActivityEvents([...messages, message('c', 12)], latest, 't', 'b').map(
      ({ id, tool, status }) => `${id} ${tool} ${status}`,
    );
  const known = ['m:a agent_browser_open ran', 'm:b agent_browser_open failed'];
  // Without live steps the minimum start time is Infinity, so no message is cut off.
  expect(read([])).toEqual([...known, 'm:c agent_browser_open ran']);
  // The live step starts at 10, so the message at 12 belongs to the latest turn and is left out.
  // The one with the id `text` never appears, because it has no activity.
  expect(read([{ id: 's', title: 'bash', status: 'success', startedAt: 10 }])).toEqual(known);
});

it('shows what an action did and where, but not the arguments of a tool', () => {
  const stored = (name: string, label: string, failed = false) =>
    ({ id: label, at: 1, tool: { name }, activity: { name: label, failed } }) as Message;
  const actionTexts = earlierStepsToActivityEvents(
    [
      stored('agent_browser_click', 'Pressed “Order” on shop.example'),
      stored('agent_browser_click', 'agent_browser_click · Order'),
      stored('mcp__notes__add', 'Used “Add” in notes'),
      stored('mcp__notes__add', 'Used “Add” in notes', true),
      stored('bash', 'bash · cat secrets'),
    ],
    [],
    't',
    'b',
  ).map(({ actionText }) => actionText);
  // The second and last labels start with the tool's own name, which marks them as raw calls with
  // arguments instead of descriptions. The fourth step failed, so its text is withheld.
  const expected = ['Pressed “Order” on shop.example', undefined, 'Used “Add” in notes'];
  expect(actionTexts).toEqual([...expected, undefined, undefined]);

  const step = { id: 's', title: 'agent_browser_click', detail: 'Pressed “Order”', startedAt: 1 };
  const live = toolStepsToActivityEvents([
    { ...step, status: 'success' },
    { ...step, status: 'running' },
    { ...step, title: 'session_search', status: 'success' },
  ]);
  // Only the first step qualifies: the second hasn't succeeded yet, and `session_search` is not
  // among the tools with readable descriptions.
  expect(live.map(({ actionText }) => actionText)).toEqual([
    'Pressed “Order”',
    undefined,
    undefined,
  ]);
});

it('shows the text of a saved note and the subject of a permission request', () => {
  // A stored label holds the tool name and the note together, while a live step has the note in
  // `detail`. Both must give the same subject.
  const label = 'memory_update · Likes tea';
  const noted = { id: 'a', at: 1, tool: { name: 'memory_update' }, activity: { name: label } };
  const step = { id: 's', title: 'memory_update', detail: 'Likes tea', startedAt: 1 };
  const decided = decisionsToActivityEvents([
    { decision: 'user-approved', at: 2, requestId: 'r' },
    { decision: 'user-denied', at: 3, requestId: 'other' },
  ]);
  // Only request `r` has a card in the messages, so the other decision gets no subject.
  const card = { requestId: 'r', title: 'Daily reminder' };
  const subjects = [
    ...earlierStepsToActivityEvents([noted as Message], [], 't', 'b'),
    ...toolStepsToActivityEvents([
      { ...step, status: 'success' },
      { ...step, status: 'error', detail: 'Error: no such line' },
    ]),
    ...nameDecisions(decided, [{ id: 'c', card } as Message]),
  ].map(({ subject }) => subject);
  // The third value is undefined because the detail of a failed step is an error message, not a
  // note.
  expect(subjects).toEqual(['Likes tea', 'Likes tea', undefined, 'Daily reminder', undefined]);
});
