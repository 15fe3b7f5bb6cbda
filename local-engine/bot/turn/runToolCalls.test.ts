/*
 * Checks how tool calls are grouped, and that a group really runs in parallel while its results
 * are stored in the order of the calls. The second test starts a turn directly with a hand-made
 * tool, so no model takes part.
 */
import { expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import type { Toolbox } from '../tools/toolbox';
import { LoopGuard } from './loopGuard';
import { groupCalls, runToolCalls } from './runToolCalls';

// Eight reads split into six and two because of the limit, and a write stands alone even next to
// another write.
test.each([
  ['rrr', 'rrr'],
  ['rrwrr', 'rr w rr'],
  ['wwr', 'w w r'],
  ['rrrrrrrr', 'rrrrrr rr'],
])(
  'runs up to six consecutive reading calls together (r reads, w writes): %s becomes %s',
  (calls, groups) => {
    const grouped = groupCalls([...calls], (call) => call === 'r');
    expect(grouped.map((group) => group.join('')).join(' ')).toBe(groups);
  },
);

test('read-only calls run in parallel, and their results keep the order of the calls', async () => {
  const tolva = await TestEngine.start();
  const { id: botId, threadId } = await tolva.mainBot();
  const names = ['first', 'second', 'third'];
  const waiting = new Map<string, () => void>();
  const ended: string[] = [];
  const tool = {
    isReady: () => true,
    isReading: true,
    describeStep: () => '',
    // The calls wait until all three have started. They then finish in reverse order.
    run: async (_: unknown, { name }: { name: string }) => {
      const turn = new Promise<void>((resolve) => waiting.set(name, resolve));
      // The last call to start releases itself. If the calls ran one after another, the first
      // would wait forever and the test would time out.
      if (waiting.size === names.length) waiting.get(name)?.();
      await turn;
      ended.push(name);
      // Each call releases the one before it. For the first there is none, so the lookup finds
      // nothing.
      waiting.get(names[names.indexOf(name) - 1] ?? '')?.();
      // Thrown after the release, so the failure does not block the first call.
      if (name === 'second') throw new Error('It is gone.');
      return `The ${name} result`;
    },
  };
  const find = (name: string) => ({ ...tool, name });
  const tools = { find, keepActive: () => {} } as unknown as Toolbox;
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  w.turns.start(w, botId, threadId, async (turn) => {
    const calls = names.map((name) => ({ id: name, name, input: { name } }));
    await runToolCalls({ turn, tools, loopGuard: new LoopGuard() }, calls);
    return { text: 'Done.' };
  });
  const steps = (await tolva.waitUntilIdle()).flatMap((message) => message.tool ?? []);
  expect(ended).toEqual(names.toReversed());
  // The calls ended in reverse, yet the outputs follow the calls, and the error stands in its own
  // place.
  expect(steps.map(({ output }) => output)).toEqual([
    'The first result',
    'Error: It is gone.',
    'The third result',
  ]);
  await tolva.remove();
});
