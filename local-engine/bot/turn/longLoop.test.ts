/*
 * Drives a bot through 200 dependent steps whose results cannot all fit in the window. The notes,
 * about 3,300 characters each, are stored first; then a simulated model reads one per request and
 * picks the next by counting the costs that the request still shows. The test compares the final
 * sum with the true one, and each streamed request with the one before it to see how much text
 * stayed the same from the beginning.
 */
import { expect, test } from 'vitest';
import {
  type ModelRequest,
  type Reply,
  TestModel,
  toolCall,
} from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';

const WINDOW = 32_000;
const ITEMS = 200;
/**
 * Costs run from 0 to 100 without an obvious order: item 1 costs 37, item 3 costs 111 % 101 = 10.
 */
const costOf = (item: number) => (item * 37) % 101;
const filler = 'It lies in the second drawer of the old cupboard beside the window. '.repeat(24);

const question = 'Read what each of my 200 items costs, and tell me the sum of all.';

/** The request in the order in which providers compare it with their cache. */
const bodyOf = ({ tools, messages }: ModelRequest): string => JSON.stringify([tools, messages]);

/** Returns how many characters two requests have in common from the beginning. */
function countShared(before: string, body: string): number {
  let same = 0;
  // When `before` is the shorter one, its missing character is undefined and ends the loop as
  // well.
  while (same < body.length && body[same] === before[same]) same += 1;
  return same;
}

const sum = (numbers: number[]): number => numbers.reduce((total, one) => total + one, 0);

/**
 * Simulates a model that only knows what the request contains, and a provider that rejects
 * invalid requests.
 */
function think(asked: ModelRequest): Reply {
  const body = bodyOf(asked);
  const read = Math.ceil(body.length / 4);
  if (read > WINDOW) {
    return { status: 400, error: `You sent ${read} tokens, the maximum is ${WINDOW} tokens.` };
  }
  // Keyed by item, so a cost that stands both in a note and in a summary counts once.
  const costs = new Map(
    [...body.matchAll(/Item (\d+) costs (\d+)/g)].map(([, item, cost]) => [item, Number(cost)]),
  );
  // Requests that are not streamed ask for a summary. It repeats the costs in the wording that the
  // pattern above finds, so they still count in later requests.
  if (!asked.stream) {
    return { text: [...costs].map(([item, cost]) => `Item ${item} costs ${cost}`).join(', ') };
  }
  if (!body.includes(question)) return { text: 'What was I to do?' };
  if (asked.messages.at(-1)?.role === 'assistant') return { status: 400, error: 'no prefill' };
  if (costs.size === ITEMS) {
    return { text: `All cost ${sum([...costs.values()])}.`, read };
  }
  // With items 1 to 11 in the request, the next is 12. Had item 5 been lost, the size would be 11
  // after reading 12, the model would ask for 12 again, and it would never reach 200.
  const path = `memory/item-${costs.size + 1}.md`;
  return { calls: [toolCall('memory_read', { path })], read };
}

test('200 steps in a small context window lose no result, and resend little new text', async () => {
  const [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  try {
    model.models = [{ id: 'small', context_length: WINDOW }];
    model.createReply = think;
    await tolva.connectModel(model);
    const { id } = await tolva.mainBot();
    for (let item = 1; item <= ITEMS; item += 1) {
      const text = `${filler}Item ${item} costs ${costOf(item)}. ${filler}`;
      const note = { path: `memory/item-${item}.md`, text };
      await tolva.call('PUT', `/api/bots/${id}/memory/file`, note);
    }
    const all = sum(Array.from({ length: ITEMS }, (_, index) => costOf(index + 1)));
    expect((await tolva.ask(question)).text).toBe(`All cost ${all}.`);

    const talk = model.requests.filter(({ stream }) => stream).map(bodyOf);
    // One request for each item and one for the answer; a second read of any note would break
    // this.
    expect(talk.length).toBe(ITEMS + 1);
    const sizes = talk.map(({ length }) => length).slice(1);
    // `slice(1)` shifts the index, so `talk[index]` is the request just before `body`.
    const known = talk.slice(1).map((body, index) => countShared(talk[index] ?? '', body));
    expect(sum(known) / sum(sizes)).toBeGreaterThan(0.9);
  } finally {
    await Promise.all([tolva.remove(), model.stop()]);
  }
});
