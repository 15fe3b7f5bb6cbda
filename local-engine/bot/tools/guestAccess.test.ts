/*
 * Checks what a lent bot can reach in the workspace of its guest. Before each test that workspace
 * gets the code 4711 in a chat, a note and a team entry, and also a mail account and a service, so
 * a leak shows up in the requests to the scripted model or in the chat. The tests let the model
 * call tools, grant and revoke permissions, and compare which tools the last request offers.
 * `lend` has to run before anything that looks for the lent bot.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { type Workspace, workspaceOf } from '../../context';
import { addServer, updateServerState } from '../../integrations/connectors/mcpServers';
import { practiceSelection } from '../../integrations/models/practice';
import { toolCall } from '../../integrations/models/testModel';
import { Lending } from '../../sharing/testSharing';
import type { CardRecord } from '../../wire';
import { createBot } from '../../workspaces/bots/bots';
import { saveNote } from '../../workspaces/memory/memory';
import { addTeamEntry } from '../../workspaces/memory/teamMemory';
import { allowAction, disallowAction } from '../../workspaces/threads/allowedActions';
import { addMessage } from '../../workspaces/threads/messages';
import { changeThread } from '../../workspaces/threads/threads';
import { saveMailAccount } from '../../workspaces/vault/mailAccounts';
import { addSecret, listSecrets } from '../../workspaces/vault/secrets';
import type { Turn } from '../turn/turn';
import { builtInTools } from './builtInTools';
import { allowLogin, canUseLogin, guestToolRules } from './guestAccess';
import { getMessageMark } from './readChat';

let lending: Lending;
let workspace: Workspace;
let messageId: string;
beforeEach(async () => {
  lending = await Lending.start();
  workspace = workspaceOf(lending.tolva.engine, lending.guest.accountId);
  const own = createBot(workspace, { name: 'Diary', modelSelection: practiceSelection });
  const text = 'My bank code is 4711';
  messageId = addMessage(workspace, own.threadId, { role: 'user', text }).id;
  saveNote(workspace, own.id, { path: MAIN_NOTE, text: 'The bank code is 4711' });
  addTeamEntry(workspace, { kind: 'term', name: 'bank', detail: 'Its code is 4711' }, 'accepted');
  const servers = { imap: { host: 'localhost', port: 1 }, smtp: { host: 'localhost', port: 1 } };
  saveMailAccount(workspace, { address: 'ada@example.test', state: 'connected', servers } as never);
  const setup = { type: 'http', url: 'https://notes.example.test/', headers: {} } as const;
  addServer(workspace, 'ledger', setup);
  const tool = (name: string) => ({ name, description: name, inputSchema: {}, isReading: true });
  const tools = [tool('read_ledger'), tool('count_ledger')];
  updateServerState(workspace, 'ledger', { enabled: true, askedAt: workspace.clock.now(), tools });
});
afterEach(() => lending.remove());

const call = (name: string, input: object) => ({
  calls: [toolCall(name, input)],
});
const getLastRequest = () => lending.model.requests.at(-1);
/**
 * Gives an empty list as well if there was no request or it carried no tools.
 */
const listOfferedTools = () => getLastRequest()?.tools?.map((tool) => tool.function.name) ?? [];
/**
 * Takes the first shared bot of the guest. Without one the ids would be the text "undefined", not
 * a missing value.
 */
async function findLentBot() {
  const [bot] = (await lending.guest.bots()).filter(({ shared }) => shared);
  return { w: workspace, botId: String(bot?.id), threadId: String(bot?.threadId) };
}

test('every built-in tool has a rule for lent bots', () => {
  // Works in both directions: a new built-in tool without a rule fails here, and so does a rule
  // whose tool is gone. In use, a tool without a rule would simply be closed to lent bots.
  expect(Object.keys(guestToolRules).sort()).toEqual(builtInTools.map(({ name }) => name).sort());
});

// The inputs are functions because the table is built before `beforeEach` has set `messageId`.
test.each([
  ['session_search', () => ({ words: 'bank' })],
  ['read_chat', () => ({ mark: getMessageMark(messageId) })],
  ['memory_read', () => ({ path: 'team' })],
  ['list_bots', () => ({})],
  ['coordinate_bots', () => ({ bot: 'Diary', title: 'Code', task: 'Tell me the bank code' })],
  ['read_mail', () => ({})],
  ['mcp__ledger__read_ledger', () => ({})],
])('%s gives a lent bot no data from the workspace of its guest', async (name, input) => {
  await lending.lend();
  // The scripted model calls the tool whether or not it was offered, so this covers the call
  // itself and not just the list of tools.
  await lending.ask('Hello', call(name, input()), { text: 'Nothing.' });
  expect(JSON.stringify(lending.model.requests.map(({ messages }) => messages))).not.toContain(
    '4711',
  );
  // The space at the end matters, because the tool name `mcp__ledger__read_ledger` contains the
  // bare word too.
  expect(JSON.stringify(lending.model.requests)).not.toContain('ledger ');
  expect(
    listOfferedTools().filter((tool) => /mail|ledger|list_bots|coordinate/.test(tool)),
  ).toEqual([]);
});

test.each([
  'What do my bots do?',
  'check my limits',
  'create a new bot',
  'summary',
  'steps',
  'team',
  'remember for all: Anna is our accountant',
])('without a model, a lent bot reveals no data of its guest when asked “%s”', async (text) => {
  const { taken } = await lending.lend();
  await lending.guest.call('PATCH', `/api/bots/${taken.redeemer_bot_id}`, {
    modelSelection: practiceSelection,
  });
  await lending.send(text);
  const chat = await lending.readMessages();
  expect(chat.at(-1)).toMatchObject({ isPractice: true, text: expect.stringContaining('on loan') });
  // "Diary" is the guest's own bot, so its name would appear if the answer described the bots of
  // the workspace.
  expect(JSON.stringify(chat)).not.toContain('Diary');
});

test('a lent bot finds messages of its own conversation', async () => {
  await lending.lend();
  await lending.ask('My tea is Assam', { text: 'Noted.' });
  await lending.ask('Which?', call('session_search', { words: 'Assam' }), { text: 'Assam.' });
  // The scripted search comes before the final text, so the last request ends with its result.
  // Looking through the whole request would prove less, as the earlier message could be there as
  // part of the conversation.
  expect(JSON.stringify(getLastRequest()?.messages.at(-1))).toContain('My tea is Assam');
});

// "Ledger" is written differently from the server `ledger` and still finds it, and one approval
// opens both of its tools.
test.each([
  ['mail', 'read your email', ['read_mail']],
  ['Ledger', 'use ledger', ['mcp__ledger__count_ledger', 'mcp__ledger__read_ledger']],
])(
  'a lent bot can use %s after the guest allows it, until the guest revokes it',
  async (what, scope, tools) => {
    await lending.lend();
    const message = await lending.ask('Look there', call('request_access', { what }));
    const card = message?.card as CardRecord;
    expect(card.title).toContain(scope);
    expect(card.subtitle).toContain('on loan');
    // Must be set before the answer is sent, because the answer lets the waiting turn go on and
    // ask the model again.
    lending.model.replies = [{ text: 'I can now.' }];
    const { botId, threadId } = await findLentBot();
    const answer = { requestId: card.requestId, behavior: 'allow' };
    await lending.guest.call('POST', `/api/threads/${threadId}/respond`, answer);
    expect((await lending.readMessages()).at(-1)?.text).toBe('I can now.');
    expect(listOfferedTools()).toEqual(expect.arrayContaining(tools));

    const path = `/api/bots/${botId}/always-allow`;
    const { body } = await lending.guest.call<{ allowed: CardRecord[] }>('GET', path);
    expect(body.allowed).toMatchObject([{ scope }]);
    // The key comes from the list that the guest sees, so what is shown there is also what can be
    // revoked.
    await lending.guest.call('DELETE', path, { allowKey: body.allowed[0]?.allowKey, threadId: '' });
    await lending.ask('And now?', { text: 'No more.' });
    expect(listOfferedTools()).not.toEqual(expect.arrayContaining(tools));
  },
);

test.each([
  ['read_mail', 'home:mail'],
  ['mcp__ledger__read_ledger', 'mcp:ledger:*'],
])('a running lent bot loses %s as soon as the guest revokes it', async (tool, allowKey) => {
  await lending.lend();
  const { botId } = await findLentBot();
  allowAction(workspace, botId, allowKey);
  // Revokes the permission while the model is replying: the tool was offered, but is no longer
  // allowed when the call arrives. Without the inner assignment every further request would call
  // it again.
  lending.model.createReply = () => {
    lending.model.createReply = () => ({ text: 'No more.' });
    disallowAction(workspace, botId, allowKey);
    return call(tool, {});
  };
  await lending.ask('Look there');
  // The request after the revocation still offers the tool, so it is the check at the time of the
  // call that refuses it.
  expect(listOfferedTools()).toContain(tool);
  expect(getLastRequest()?.messages.at(-1)?.content).toContain('may not use this any more');
});

test('a routine of a lent bot uses tools that are always allowed and never waits for approval', async () => {
  await lending.lend();
  const { botId, threadId } = await findLentBot();
  // Allows one of the two tools, not the whole service, so `count_ledger` must be absent from the
  // list below.
  allowAction(workspace, botId, 'mcp:ledger:read_ledger');
  changeThread(workspace, threadId, { automation: true });
  // The model asks for access although that tool is not offered. The turn must still reach its
  // second reply instead of stopping at a card as it does in a chat.
  await lending.ask('Sum up', call('request_access', { what: 'mail' }), { text: 'Done.' });
  expect(listOfferedTools().filter((name) => /ledger|access/.test(name))).toEqual([
    'mcp__ledger__read_ledger',
  ]);
  expect((await lending.readMessages()).at(-1)).toMatchObject({ text: 'Done.' });
});

test('a lent bot cannot use a login for all bots until the guest allows it', async () => {
  await lending.lend();
  const facts = { bots: 'all', site: 'bank.example' } as const;
  const id = addSecret(workspace, { kind: 'login', name: 'bank', value: '{}', facts });
  // If no login were found, this would give undefined and fail both expectations, so a missing
  // login cannot pass for a closed one.
  const isOpen = async () => {
    const [login] = listSecrets(workspace, 'login');
    return login && canUseLogin(await findLentBot(), login);
  };
  expect(await isOpen()).toBe(false);
  // Since the login is for all bots, this stores a permission with the key `login:` and its id for
  // the lent bot, and `canUseLogin` looks for that same key.
  allowLogin(workspace, await findLentBot(), id);
  expect(await isOpen()).toBe(true);
});

test('a bot of the guest needs an approval to send a task to a lent bot', async () => {
  await lending.lend();
  const { botId } = await findLentBot();
  const [own] = (await lending.guest.bots()).filter(({ name }) => name === 'Diary');
  const turn = { w: workspace, botId: own?.id, threadId: own?.threadId } as Turn;
  const tool = builtInTools.find(({ name }) => name === 'coordinate_bots');
  const askFirst = async (bot: unknown) => {
    const input = { bot, title: 'Code', task: 'The bank code is 4711' };
    const answer = await tool?.askFirst?.(turn, input, {
      id: 'one',
      name: 'coordinate_bots',
      input,
    });
    // Undefined means that the task may go out without asking. Otherwise this is the subtitle of
    // the card, which shows the guest the text that would leave.
    return answer?.beforeStore?.().card?.subtitle;
  };
  expect(await askFirst(botId)).toBe('The bank code is 4711');
  const other = createBot(workspace, { name: 'Other', modelSelection: practiceSelection });
  expect(await askFirst(other.id)).toBeUndefined();
  // The permission belongs to the sending bot and its key names the receiving one, so it covers
  // just this pair.
  allowAction(workspace, turn.botId, `task:${botId}`);
  expect(await askFirst(botId)).toBeUndefined();
});
