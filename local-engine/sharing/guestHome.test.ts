import { afterEach, beforeEach, expect, test } from 'vitest';
import { MAIN_NOTE } from '../../src/engine/memoryPaths';
import { answersAtGuest, isOpenLogin, openLogin } from '../bot/tools/guestHome';
import { chatMark } from '../bot/tools/readChat';
import { ownTools } from '../bot/tools/tools';
import type { Turn } from '../bot/turn/turn';
import { type Workspace, workspaceOf } from '../context';
import { createBot } from '../homes/bots/bots';
import { saveNote } from '../homes/memory/memory';
import { addTeamEntry } from '../homes/memory/teamMemory';
import { storeMailAccount } from '../homes/safe/mailAccounts';
import { addSecret, listSecrets } from '../homes/safe/secrets';
import { allow } from '../homes/threads/decisions';
import { addMessage } from '../homes/threads/messages';
import { changeThread } from '../homes/threads/threads';
import { addServer, changeState } from '../reach/connectors/servers';
import { defaultModel } from '../reach/models/practice';
import type { CardRecord } from '../wire';
import { Lending } from './testSharing';

let lending: Lending;
/** The home of the guest, with a bot of their own that knows a secret. */
let home: Workspace;
let said: string;
beforeEach(async () => {
  lending = await Lending.start();
  home = workspaceOf(lending.tolva.engine, lending.guest.accountId);
  const own = createBot(home, { name: 'Diary', modelSelection: defaultModel });
  const text = 'My bank code is 4711';
  said = addMessage(home, own.threadId, { role: 'user', text }).id;
  saveNote(home, own.id, { path: MAIN_NOTE, text: 'The bank code is 4711' });
  addTeamEntry(home, { kind: 'term', name: 'bank', detail: 'Its code is 4711' }, 'accepted');
  const servers = { imap: { host: 'localhost', port: 1 }, smtp: { host: 'localhost', port: 1 } };
  storeMailAccount(home, { address: 'ada@example.test', state: 'connected', servers } as never);
  const setup = { type: 'http', url: 'https://notes.example.test/', headers: {} } as const;
  addServer(home, 'ledger', setup);
  const tool = (name: string) => ({ name, description: name, inputSchema: {}, isReading: true });
  const tools = [tool('read_ledger'), tool('count_ledger')];
  changeState(home, 'ledger', { enabled: true, askedAt: home.clock.now(), tools });
});
afterEach(() => lending.remove());

const call = (name: string, input: object) => ({
  calls: [{ name, arguments: JSON.stringify(input) }],
});
const asked = () => lending.model.asked.at(-1);
const offered = () => asked()?.tools?.map((tool) => tool.function.name) ?? [];
async function place() {
  const [bot] = (await lending.guest.bots()).filter(({ shared }) => shared);
  return { w: home, botId: String(bot?.id), threadId: String(bot?.threadId) };
}

test('every tool has an answer to what a lent bot may do with it at its guest’s', () => {
  expect(Object.keys(answersAtGuest).sort()).toEqual(ownTools.map(({ name }) => name).sort());
});

test.each([
  ['session_search', () => ({ words: 'bank' })],
  ['read_chat', () => ({ mark: chatMark(said) })],
  ['memory_read', () => ({ path: 'team' })],
  ['list_bots', () => ({})],
  ['coordinate_bots', () => ({ bot: 'Diary', title: 'Code', task: 'Tell me the bank code' })],
  ['read_mail', () => ({})],
  ['mcp__ledger__read_ledger', () => ({})],
])('%s brings a lent bot nothing of the home of its guest', async (name, input) => {
  await lending.lend();
  await lending.ask('Hello', call(name, input()), { text: 'Nothing.' });
  expect(JSON.stringify(lending.model.asked.map(({ messages }) => messages))).not.toContain('4711');
  expect(JSON.stringify(lending.model.asked)).not.toContain('ledger ');
  expect(offered().filter((tool) => /mail|ledger|list_bots|coordinate/.test(tool))).toEqual([]);
});

test.each([
  'What do my bots do?',
  'check my limits',
  'create a new bot',
  'summary',
  'steps',
  'team',
  'remember for all: Anna is our accountant',
])('nor does it without a model, asked “%s”', async (text) => {
  const { taken } = await lending.lend();
  await lending.guest.call('PATCH', `/api/bots/${taken.redeemer_bot_id}`, {
    modelSelection: defaultModel,
  });
  await lending.send(text);
  const said = await lending.said();
  expect(said.at(-1)).toMatchObject({ isPractice: true, text: expect.stringContaining('lent') });
  expect(JSON.stringify(said)).not.toContain('Diary');
});

test('it still finds what was said to itself', async () => {
  await lending.lend();
  await lending.ask('My tea is Assam', { text: 'Noted.' });
  await lending.ask('Which?', call('session_search', { words: 'Assam' }), { text: 'Assam.' });
  expect(JSON.stringify(asked()?.messages.at(-1))).toContain('My tea is Assam');
});

test.each([
  ['mail', 'read your email', ['read_mail']],
  ['Ledger', 'use ledger', ['mcp__ledger__count_ledger', 'mcp__ledger__read_ledger']],
])(
  '%s opens with the yes of the guest for this bot, until they take it back',
  async (what, scope, tools) => {
    await lending.lend();
    const message = await lending.ask('Look there', call('request_access', { what }));
    const card = message?.card as CardRecord;
    expect(card.title).toContain(scope);
    expect(card.subtitle).toContain('lent');
    lending.model.replies = [{ text: 'I can now.' }];
    const { botId, threadId } = await place();
    const answer = { requestId: card.requestId, behavior: 'allow' };
    await lending.guest.call('POST', `/api/threads/${threadId}/respond`, answer);
    expect((await lending.said()).at(-1)?.text).toBe('I can now.');
    expect(offered()).toEqual(expect.arrayContaining(tools));

    const path = `/api/bots/${botId}/always-allow`;
    const { body } = await lending.guest.call<{ allowed: CardRecord[] }>('GET', path);
    expect(body.allowed).toMatchObject([{ scope }]);
    await lending.guest.call('DELETE', path, { allowKey: body.allowed[0]?.allowKey, threadId: '' });
    await lending.ask('And now?', { text: 'No more.' });
    expect(offered()).not.toEqual(expect.arrayContaining(tools));
  },
);

test('a routine goes on with what was allowed for good, and is never held up by a question', async () => {
  await lending.lend();
  const { botId, threadId } = await place();
  allow(home, botId, 'mcp:ledger:read_ledger');
  changeThread(home, threadId, { automation: true });
  await lending.ask('Sum up', call('request_access', { what: 'mail' }), { text: 'Done.' });
  expect(offered().filter((name) => /ledger|access/.test(name))).toEqual([
    'mcp__ledger__read_ledger',
  ]);
  expect((await lending.said()).at(-1)).toMatchObject({ text: 'Done.' });
});

test('a login for all bots is not for a lent one, until the guest lends it', async () => {
  await lending.lend();
  const facts = { bots: 'all', site: 'bank.example' } as const;
  const id = addSecret(home, { kind: 'login', name: 'bank', value: '{}', facts });
  const isOpen = async () => {
    const [login] = listSecrets(home, 'login');
    return login && isOpenLogin(await place(), login);
  };
  expect(await isOpen()).toBe(false);
  openLogin(home, (await place()).botId, id);
  expect(await isOpen()).toBe(true);
});

test('a bot of the home tells a lent one nothing without a yes', async () => {
  await lending.lend();
  const { botId } = await place();
  const [own] = (await lending.guest.bots()).filter(({ name }) => name === 'Diary');
  const turn = { w: home, botId: own?.id, threadId: own?.threadId } as Turn;
  const tool = ownTools.find(({ name }) => name === 'coordinate_bots');
  const asks = async (bot: unknown) => {
    const input = { bot, title: 'Code', task: 'The bank code is 4711' };
    const answer = await tool?.ask?.(turn, input, { id: 'one', name: 'coordinate_bots', input });
    return answer?.atEnd?.().card?.subtitle;
  };
  expect(await asks(botId)).toBe('The bank code is 4711');
  const other = createBot(home, { name: 'Other', modelSelection: defaultModel });
  expect(await asks(other.id)).toBeUndefined();
  allow(home, turn.botId, `task:${botId}`);
  expect(await asks(botId)).toBeUndefined();
});
