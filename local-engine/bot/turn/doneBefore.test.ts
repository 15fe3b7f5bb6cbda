/*
 * Checks what happens when an answer is made again and the model repeats a change that the earlier
 * version has already made. The model's replies are scripted and used up in order, one for each
 * request, so their number also shows how often it was asked. What counts as done is read from the
 * notes service itself, not from the chat. The tests cover calls that need approval, full access,
 * and a call whose result is unknown.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { NotesService } from '../../integrations/connectors/testing/notesService';
import { type Reply, type TestModel, toolCall } from '../../integrations/models/testModel';
import type { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { makeInterruptedCall } from './interruptedCall';
import { startNotesBot } from './testNotesBot';

let tolva: TestEngine;
let model: TestModel;
let service: NotesService;
let bot: { id: string; threadId: string };

beforeEach(async () => {
  ({ tolva, model, service, bot } = await startNotesBot());
});
afterEach(async () => {
  await tolva.remove();
  await Promise.all([model.stop(), service.stop()]);
});

const changeBot = (change: object) => tolva.call('PATCH', `/api/bots/${bot.id}`, change);
const add = (text: string): Reply => ({ calls: [toolCall('mcp__notes__add_note', { text })] });
/**
 * A digest can follow the answer, so it is skipped.
 */
const answerIdle = async () =>
  (await tolva.waitUntilIdle()).findLast(({ kind }) => kind !== 'digest') as MessageRecord;
/** Has the last question answered again, with another text if one is given. */
async function regenerate(text?: string): Promise<MessageRecord> {
  const question = (await tolva.messages()).findLast(({ role }) => role === 'user');
  // The new send id matters: with an old one, the same text would count as a repeated send.
  const edit = {
    text: text ?? question?.text,
    threadId: bot.threadId,
    sendId: crypto.randomUUID(),
  };
  await tolva.call('POST', `/api/bots/${bot.id}/messages/${question?.id}/edit`, edit);
  return answerIdle();
}
async function allow({ card }: MessageRecord, more = {}): Promise<MessageRecord> {
  const answer = { requestId: card?.requestId, behavior: 'allow', ...more };
  await tolva.call('POST', `/api/threads/${bot.threadId}/respond`, answer);
  return answerIdle();
}
const lastMessages = () => JSON.stringify(model.requests.at(-1)?.messages);

test('a change that an earlier version of the answer has made needs approval again', async () => {
  model.replies = [add('Milk'), { text: 'Noted.' }, add('Tea'), { text: 'Noted too.' }];
  // Allowing the tool for always lets later notes through without a card, so the card further down
  // can only come from the repeated change.
  await allow(await tolva.ask('Note milk'), { always: true });
  await tolva.ask('Note tea');
  expect(service.notes).toEqual(['Milk', 'Tea']);

  model.replies = [add('Tea'), add('Tea'), { text: 'Noted again.' }];
  const question = await regenerate();
  // The messages are read as JSON, where a line break appears as backslashes and an n. The earlier
  // work has to stand above the question.
  expect(lastMessages()).toMatch(/<output>\\+nmcp__notes__add_note.*Tea.*Note tea/);
  expect(question.card?.subtitle).toMatch(/already done on .* in this chat\. Once more\?.*Tea/s);
  expect(service.notes).toEqual(['Milk', 'Tea']);
  expect((await allow(question)).text).toBe('Noted again.');
  // One approval covers both scripted calls: the second note in the same answer is added without
  // another card, which makes two new ones.
  expect(service.notes).toEqual(['Milk', 'Tea', 'Tea', 'Tea']);

  // Other changes, and the same one in a later answer, are still allowed.
  model.replies = [add('Coffee'), { text: 'Coffee, then.' }, add('Tea'), { text: 'And tea.' }];
  expect((await regenerate('Note coffee')).text).toBe('Coffee, then.');
  expect((await tolva.ask('And tea once more')).text).toBe('And tea.');
  // The first four notes were checked above; only the later two count here.
  expect(service.notes.slice(4)).toEqual(['Coffee', 'Tea']);

  // Nor does a new version of an answer ask because of what was done before its question.
  model.replies = [{ text: 'Really?' }, add('Tea'), { text: 'There it is.' }];
  // The replaced version only asked back and changed nothing, so the new one may add a note
  // although the same note was made further up.
  await tolva.ask('And another tea');
  expect((await regenerate()).text).toBe('There it is.');
});

test('with full access the model first reads that a change is done, and may then repeat it', async () => {
  await changeBot({ approvalMode: 'full' });
  const plan = toolCall('trigger', { name: 'Tea', prompt: 'Make tea.', schedule: '0 8 * * 1' });
  // Two different tools in one reply show that the check is not tied to the notes service.
  const both: Reply = { calls: [...(add('Tea').calls ?? []), plan] };
  model.replies = [both, { text: 'Done.' }, both, { text: 'It was done already.' }];
  await tolva.ask('Plan tea');
  expect((await regenerate()).text).toBe('It was done already.');
  // Splitting gives one piece more than there are matches, so this expects two notices, one for
  // each call.
  expect(lastMessages().split('Not done again').length - 1).toBe(2);
  expect(lastMessages()).toContain('Its result was: Note 1 is kept.');
  expect(service.notes).toEqual(['Tea']);

  const { requestId } = (await tolva.messages()).findLast(({ card }) => card)?.card ?? {};
  await tolva.call('POST', `/api/threads/${bot.threadId}/undo`, { requestId });
  // The note in the first reply is held back again and added only by the second call. The undone
  // plan no longer counts as done and is made at once.
  model.replies = [both, add('Tea'), { text: 'Both once more.' }];
  expect((await regenerate()).text).toBe('Both once more.');
  expect(lastMessages()).toMatch(/trigger .*Make tea.*The user has undone this/);
  expect(service.notes).toEqual(['Tea', 'Tea']);
  const { routines } = (await tolva.call<{ routines: object[] }>('GET', '/api/routines')).body;
  // One routine means that the plan was made again after the undo and does not stand there twice.
  expect(routines).toHaveLength(1);
});

test('a change that was cut off counts as possibly done', async () => {
  model.replies = [add('Milk'), { text: 'Noted.' }];
  await allow(await tolva.ask('Note milk'), { always: true });
  // Only the output text is used, so the call itself can stay empty.
  const cutOff = makeInterruptedCall({
    name: '',
    label: '',
    call: { id: '', name: '', input: {} },
  });
  // Turns the successful step into one that was cut off. The patch merges into the record and
  // leaves its other fields, such as the call to compare with, in place.
  tolva.engine.db.run(
    "UPDATE messages SET record = json_patch(record, ?) WHERE record ->> '$.kind' = 'activity'",
    JSON.stringify({ tool: { ok: false, output: cutOff.tool.output } }),
  );
  // A single reply is enough, because the turn stops at the card despite the standing permission.
  model.replies = [add('Milk')];
  expect((await regenerate()).card?.subtitle).toMatch(/may already have been done/);
  expect(lastMessages()).toContain('It may have happened or not');
});
