/*
 * Runs jobs that the main bot hands to another bot and checks whether the use of a tool then needs
 * the user's consent. The setup lets both helpers add notes for good but not the main bot, so a
 * helper that works for it has to ask. Each test queues model replies, sends a message and waits
 * for the helper's card, then checks which notes reached the service and which rights are stored.
 * The queue in `model.replies` is shared by all bots, so its order must match the order in which
 * their turns run.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { NotesService } from '../../integrations/connectors/testing/notesService';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { allowAction } from '../../workspaces/threads/allowedActions';
import { requireSecret } from '../../workspaces/vault/secrets';
import { allowLogin, canUseLogin } from '../tools/guestAccess';
import { decide } from './decide';

/**
 * Names the same tool as `mcp__notes__add_note` in the calls below. Both contain `notes`, the name
 * under which the setup adds the server, so the three must change together.
 */
const ADD_NOTE = 'mcp:notes:add_note';

let tolva: TestEngine;
let model: TestModel;
let service: NotesService;
let [main, marta, otto] = ['', '', ''];

/**
 * Looked up anew on each call, because the restart test replaces `tolva` and a workspace kept from
 * before would belong to the old engine.
 */
const getWorkspace = () => workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);

beforeEach(async () => {
  [tolva, model, service] = await Promise.all([
    TestEngine.start(),
    TestModel.start(),
    NotesService.start(),
  ]);
  const modelSelection = { instanceId: await tolva.connectModel(model, 'large'), model: 'large' };
  const make = async (name: string) => {
    const { body } = await tolva.call<{ id: string }>('POST', '/api/bots', { name });
    await tolva.call('PATCH', `/api/bots/${body.id}`, { modelSelection });
    return body.id;
  };
  // The main bot already exists and is only looked up, while the two helpers are created for each
  // test.
  main = (await tolva.mainBot()).id;
  [marta, otto] = [await make('Marta'), await make('Ottokar')];
  await tolva.call('POST', '/api/mcp/servers', { name: 'notes', type: 'http', url: service.url });
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  // The user always lets the helpers write notes, but not the main bot.
  for (const id of [marta, otto]) allowAction(getWorkspace(), id, ADD_NOTE);
});
afterEach(async () => {
  await tolva.remove();
  await Promise.all([model.stop(), service.stop()]);
});

/**
 * The text ends up in `service.notes`, so it shows which of several calls has really run.
 */
const add = (text: string): Reply => ({ calls: [toolCall('mcp__notes__add_note', { text })] });
const ask = (bot: string): Reply => ({
  calls: [toolCall('coordinate_bots', { bot, title: 'Notes', task: 'Write a note.' })],
});

/**
 * Takes the last handoff, since a chat that has passed on two tasks holds two such messages.
 * Without a thread id it looks in the chat of the main bot.
 */
const findTask = async (threadId?: string) =>
  (await tolva.messages(threadId)).findLast(({ handoff }) => handoff);

/** Waits until the teammate asks the user, and returns its card with the path to answer it. */
async function waitForCard(askerThreadId?: string) {
  // The helper works in the background after `send` returns, so the state has to be polled.
  // `waiting` means that its thread now ends with an open question.
  await expect
    .poll(async () => (await findTask(askerThreadId))?.handoff?.state, { timeout: 10_000 })
    .toBe('waiting');
  const threadId = (await findTask(askerThreadId))?.threadRef?.threadId ?? '';
  const { card } = (await tolva.messages(threadId)).at(-1) ?? {};
  // Answers in the helper's own thread, where the card is, and not in the chat that gave the task.
  // `more` adds fields such as `always` or `message`.
  const respond = (behavior: string, more = {}) =>
    tolva.call('POST', `/api/threads/${threadId}/respond`, {
      requestId: card?.requestId,
      behavior,
      ...more,
    });
  return { threadId, card, respond };
}

/**
 * In the entries returned, an empty `threadId` stands for a right in all chats, as the setup gives
 * it to the helpers.
 */
const listAllowed = async (botId: string) =>
  (await tolva.call<{ allowed: object[] }>('GET', `/api/bots/${botId}/always-allow`)).body.allowed;

/**
 * Goes to Marta's list but names the task's thread, and through that thread the bot that gave her
 * the task receives the right too.
 */
const allowAlways = (threadId: string) =>
  tolva.call('POST', `/api/bots/${marta}/always-allow`, { allowKey: ADD_NOTE, threadId });

// `findApprovalSource` needs every responsible bot to be listed or autonomous. Marta is listed and
// the main bot is neither, so a card appears.
test('a teammate asks before it does what only the teammate may always do', async () => {
  model.replies = [ask('Marta'), add('One')];
  await tolva.send('Let Marta write a note');
  const { threadId, card, respond } = await waitForCard();
  expect(service.notes).toEqual([]);
  expect(card?.allowScope).toBe('use “Add note” in notes for anything (and so may Tolva)');

  // "Always" is valid for both, so that the same task asks nothing the next time.
  model.replies = [{ text: 'Written.' }, { text: 'Marta has written it.' }];
  await allowAlways(threadId);
  await respond('allow');
  await tolva.waitUntilIdle();
  // Four replies and no card: the main bot hands over, Marta writes, Marta finishes, the main bot
  // reports. A further question would leave the last two unused and “Done.” would not arrive.
  model.replies = [ask('Marta'), add('Two'), { text: 'Written.' }, { text: 'Done.' }];
  expect((await tolva.ask('Again')).text).toBe('Done.');
  expect(service.notes).toEqual(['One', 'Two']);
});

test('“in this chat” is valid for the teammate and for the chat that has asked it', async () => {
  model.replies = [ask('Marta'), add('One')];
  await tolva.send('Let Marta write a note');
  const { respond } = await waitForCard();
  // The second note is part of the same task and needs no card, because the yes with `always`
  // already covers it.
  model.replies = [add('Two'), { text: 'Written.' }, { text: 'Marta has written them.' }];
  await respond('allow', { always: true });
  await tolva.waitUntilIdle();
  expect(service.notes).toEqual(['One', 'Two']);
  const { threadId } = await tolva.mainBot();
  // The main bot gets the right only for its own chat, so the entry carries that thread's id
  // instead of an empty one.
  expect(await listAllowed(main)).toMatchObject([{ allowKey: ADD_NOTE, threadId }]);
});

test('a no takes “always” back only from the bot to which it was new', async () => {
  model.replies = [ask('Marta'), add('One')];
  await tolva.send('Let Marta write a note');
  const { threadId, respond } = await waitForCard();
  await allowAlways(threadId);
  // The repeat must neither add a second entry nor make the right count as an old one of the main
  // bot, or the no below would leave it in place.
  await allowAlways(threadId);
  expect(await listAllowed(main)).toHaveLength(1);
  model.replies = [{ text: 'Not written.' }, { text: 'Marta has not written it.' }];
  await respond('deny');
  await tolva.waitUntilIdle();
  expect(await listAllowed(main)).toEqual([]);
  // Marta had this right before the card was shown, so the no does not touch it.
  expect(await listAllowed(marta)).toMatchObject([{ allowKey: ADD_NOTE, threadId: '' }]);
});

test('a task goes on with the same rights after a restart, and where the teammate passes it on', async () => {
  model.replies = [ask('Marta'), add('One')];
  await tolva.send('Let Marta write a note');
  const { threadId, card } = await waitForCard();
  // `decide` is called directly and the turns are aborted with no await in between, so the
  // approved call is left for the restarted engine to run.
  decide(getWorkspace(), threadId, card?.requestId ?? '', { behavior: 'allow' });
  tolva.engine.turns.abortAll();
  // Queued before the restart, because the engine takes up the task again on its own and asks the
  // model at once.
  model.replies = [ask('Ottokar'), add('Two')];
  tolva = await tolva.restart();
  // Looks in Marta's thread, as she is now the one who hands over. Ottokar and Marta are both
  // listed, but the main bot at the start of the chain is not, so “Two” waits for a yes.
  await waitForCard(threadId);
  expect(service.notes).toEqual(['One']);
});

test('a teammate has its own rights again when a person writes to it after the task', async () => {
  // Marta ends her task with a plain text, not with a card, so the task is over before the person
  // writes to her.
  model.replies = [ask('Marta'), { text: 'What should it say?' }, { text: 'Marta asks.' }];
  await tolva.ask('Let Marta write a note');
  const threadId = (await findTask())?.threadRef?.threadId ?? '';
  model.replies = [add('Buy tea'), { text: 'Written.' }];
  const message = { text: 'Buy tea', threadId, sendId: 'tea' };
  await tolva.call('POST', `/api/bots/${marta}/messages`, message);
  expect((await tolva.waitUntilIdle(threadId)).at(-1)?.text).toBe('Written.');
  expect(service.notes).toEqual(['Buy tea']);
});

test('what a person writes during the task does not lift its limits', async () => {
  // Here the widget keeps the task open. The person's message arrives while Marta still works for
  // the main bot, whose missing right therefore still counts.
  model.replies = [
    ask('Marta'),
    { calls: [toolCall('show_widget', { question: 'Which tea?' })] },
    add('Buy Assam'),
  ];
  await tolva.send('Let Marta write a note');
  const { threadId } = await waitForCard();
  const message = { text: 'Assam', threadId, sendId: 'tea' };
  await tolva.call('POST', `/api/bots/${marta}/messages`, message);
  // The widget's question is a card as well, so the test waits for the type `permission` and not
  // just for any card.
  await expect
    .poll(async () => (await tolva.messages(threadId)).at(-1)?.card?.requestType)
    .toBe('permission');
  expect(service.notes).toEqual([]);
});

test('a teammate that acts alone asks for a bot that must ask, whatever its chats are set to', async () => {
  await tolva.call('PATCH', `/api/bots/${marta}`, { approvalMode: 'full' });
  model.replies = [ask('Marta'), { calls: [toolCall('show_widget', { question: 'Which?' })] }];
  await tolva.send('Let Marta write a note');
  const { threadId, respond } = await waitForCard();
  // Sent once the task's thread exists, so that it is among “all threads”. If that thread took
  // `full` as its own choice, `actsWithoutAsking` would return true at once and no card would
  // follow.
  const change = { approvalMode: 'full', applyToAllThreads: true };
  await tolva.call('PATCH', `/api/bots/${marta}`, change);
  model.replies = [add('One')];
  await respond('answer', { message: 'This one' });
  await expect
    .poll(async () => (await tolva.messages(threadId)).at(-1)?.card?.requestType)
    .toBe('permission');
  expect(service.notes).toEqual([]);
});

test('a teammate acts alone in a chat for which the user has chosen that', async () => {
  model.replies = [ask('Marta'), { calls: [toolCall('show_widget', { question: 'Which?' })] }];
  await tolva.send('Let Marta write a note');
  const { threadId, respond } = await waitForCard();
  // Unlike the test before, this sets the mode on the task's thread itself. That choice comes
  // first in `actsWithoutAsking`, so the main bot's missing right no longer matters.
  await tolva.call('PATCH', `/api/bots/${marta}/tasks/${threadId}`, { approvalMode: 'full' });
  model.replies = [add('One'), { text: 'Written.' }, { text: 'Done.' }];
  await respond('answer', { message: 'This one' });
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Done.');
  expect(service.notes).toEqual(['One']);
});

test('a teammate uses a login only for bots that may use it too', async () => {
  const login = { site: 'bank.example', username: 'anna', password: 'open sesame' };
  const { id } = (await tolva.call('POST', '/api/logins', { ...login, bots: [marta] })).body;
  model.replies = [ask('Marta'), add('One')];
  await tolva.send('Let Marta look at the bank');
  // The note only serves to get a thread in which Marta works for the main bot. Its card stays
  // unanswered.
  const { threadId } = await waitForCard();
  const [w, scope] = [getWorkspace(), { botId: marta, threadId }];
  const canUse = () => canUseLogin({ w, ...scope }, requireSecret(w, 'login', String(id)));
  expect(canUse()).toBe(false);
  // The login was shared with Marta alone. Allowing it for this scope also covers the bot she
  // works for, so the same check now succeeds.
  allowLogin(w, scope, String(id));
  expect(canUse()).toBe(true);
});
