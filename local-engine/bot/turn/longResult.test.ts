/*
 * Runs a step with a long output in a turn of its own, then asks the bot about it and inspects
 * what the model was sent. The cases lie on both sides of the 30,000 characters from which a
 * result becomes a file, once as a success and once as an error. From the shown text the test
 * takes the file name and position, lets the model call `read_file` with them, and compares what
 * comes back with the original output.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { deleteBot } from '../manage/deleteBot';

let tolva: TestEngine;
let model: TestModel;
let instanceId: string;

beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  instanceId = await tolva.connectModel(model);
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

const call = (name: string, input: object): Reply => ({
  calls: [toolCall(name, input)],
});
const lastResult = () =>
  String(model.requests.at(-1)?.messages.findLast(({ role }) => role === 'tool')?.content);

test.each([
  ['a long result', 12_000, true],
  ['a long error', 28_000, false],
  ['a very long result', 400_000, true],
  ['a very long error', 90_000, false],
])(
  'a bot gets the beginning and the end of a result, and can read the rest: %s',
  async (_, length, isGood) => {
    // Each line has nine characters and a line break, so `length / 10` lines make up the wanted
    // length. The closing sentence adds 29, which keeps the 28,000 case below the limit.
    const lines = Array.from({ length: length / 10 }, (_, index) => `${index}`.padStart(9, '.'));
    const output = `${lines.join('\n')}\nThe reason: the disk is full.`;
    const { id: botId, threadId } = await tolva.mainBot();
    const modelSelection = { instanceId, model: 'small' };
    await tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection });
    const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
    const made = { id: 'c4ll', name: 'session_search', input: {} };
    const turn = w.turns.start(w, botId, threadId, async ({ steps }) => {
      const work = () => (isGood ? output : Promise.reject(output));
      // The rejection is caught here so that a failed step does not fail the turn around it.
      await steps.run({ name: 'bash', detail: '', call: made, work }).catch(() => {});
      return { text: 'It ran.' };
    });
    await turn.done;
    expect((await tolva.messages()).flatMap(({ attachments = [] }) => attachments)).toEqual([]);

    model.replies = [{ text: 'The disk is full.' }];
    await tolva.ask('How did it go?');
    const shown = lastResult();
    // Even the 12,000 characters that are not stored as a file must be cut for the request.
    expect(shown.length).toBeLessThan(6000);
    expect(shown).toMatch(/^(\[It is [^\n]+\n)?\.{8}0\n\.{8}1\n/);
    expect(shown).toMatch(/\nThe reason: the disk is full\.$/);
    // The notice gives the length of the shown beginning as the position, so reading on from there
    // neither skips nor repeats a character.
    const [, name, from = ''] = /file (\S+): read_file reads on from (\d+)\./.exec(shown) ?? [];
    model.replies = [call('read_file', { name, from: Number(from) }), { text: 'I see.' }];
    await tolva.ask('And before that?');
    const wanted = output.slice(Number(from), Number(from) + 1000);
    expect(
      lastResult()
        .replace(/^\[It is [^\n]+\n/, '')
        .slice(0, 1000),
    ).toBe(wanted);

    const count = () =>
      tolva.engine.db.first<{ count: number }>('SELECT COUNT(*) AS count FROM files');
    // Only the cases of 90,000 and 400,000 characters leave a file; the shorter ones are read
    // again from the record of the message.
    expect(count()?.count).toBe(length > 30_000 ? 1 : 0);
    await deleteBot(w, botId);
    expect(count()?.count).toBe(0);
  },
);
