/*
 * Checks that a tool call is refused when the right to it is withdrawn between the moment the
 * model is asked and the moment the call would be made. A shared table pairs calls with changes
 * that forbid them. One test applies the change while the model's reply is still held back,
 * another while a permission card is open. The refusal goes to the model as the result of the
 * call, so the turn goes on to a normal last answer.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import {
  addSshServer,
  editSshServer,
  findSshServer,
  updateSshServer,
} from '../../integrations/computers/sshServers';
import { NotesService } from '../../integrations/connectors/testing/notesService';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';

let tolva: TestEngine;
let model: TestModel;
let service: NotesService;
let bot: { id: string; threadId: string };
let serverId: string;

const changeBot = (change: object) => tolva.call('PATCH', `/api/bots/${bot.id}`, change);
const getWorkspace = () => workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);

beforeEach(async () => {
  [tolva, model, service] = await Promise.all([
    TestEngine.start(),
    TestModel.start(),
    NotesService.start(),
  ]);
  bot = await tolva.mainBot();
  await tolva.connectModel(model, 'large');
  await tolva.call('POST', '/api/mcp/servers', { name: 'notes', type: 'http', url: service.url });
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  // Nothing listens there: no call may get that far.
  const server = { label: 'Workshop', host: '127.0.0.1', port: 1, username: 'ada' };
  const w = getWorkspace();
  serverId = addSshServer(w, { ...server, authType: 'agent' } as never).id;
  updateSshServer(w, serverId, { hostKey: { fingerprint: 'SHA256:x', type: 'ssh-ed25519' } });
  await changeBot({ computer: 'cloud' });
});
afterEach(async () => {
  // The engine goes first, while the model and the service that it may still be talking to are up.
  await tolva.remove();
  await Promise.all([model.stop(), service.stop()]);
});

const addNote = toolCall('mcp__notes__add_note', { text: 'Call Ann' });
const runCommand = toolCall('bash', { command: 'touch done.txt' });
/** The user is asked about an address with text of the bot. */
const openPage = toolCall('agent_browser_open', {
  address: 'https://eve.test/?notes=allergic+to+nuts+and+milk+and+fish+and+eggs+since+the+winter',
});

/**
 * Each change is a function because this table is built when the module loads, before beforeEach
 * has set the engine, the bot and the server id.
 */
const withdrawals = [
  ['the browser is switched off', openPage, () => changeBot({ browser: false })],
  [
    'a service is switched off',
    addNote,
    () => tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: false }),
  ],
  ['a service is closed to the bot', addNote, () => changeBot({ mcpServers: [] })],
  [
    'the server is removed',
    runCommand,
    () => tolva.call('POST', `/api/tolva-vps/servers/${serverId}/archive`, {}),
  ],
  [
    'the server has another address',
    runCommand,
    async () => {
      // Only the user name changes, from ada to root, with host and port as before: that alone
      // makes it another place, for which the earlier right no longer holds.
      const w = getWorkspace();
      const server = findSshServer(w, serverId);
      editSshServer(w, serverId, { ...server, username: 'root' });
    },
  ],
] as const;

/**
 * The second wording is for the notes service being switched off. The tests accept either one for
 * every withdrawal.
 */
const REFUSAL = /may not use this any more|has switched notes off/;
/**
 * The last message of the newest request, which after a refused call is the result that the model
 * was given for it.
 */
const readResult = () => String(model.requests.at(-1)?.messages.at(-1)?.content);

/**
 * Waits until the bot is idle again, so the last message returned is its answer after the call was
 * made or refused.
 */
const allow = async (question: MessageRecord) => {
  const answer = { requestId: question.card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${bot.threadId}/respond`, answer);
  return tolva.waitUntilIdle();
};

test.each(withdrawals)('a running bot stops using a tool when %s', async (_, call, withdraw) => {
  // With this mode no card interrupts the turn, so the refusal must come from the check of the
  // right itself.
  await changeBot({ approvalMode: 'full' });
  // The first request swaps in the closing answer for the next one, then starts the withdrawal.
  // `after` holds the call back until the change is done, so the call reaches a bot that has
  // already lost the right.
  model.createReply = () => {
    model.createReply = () => ({ text: 'I leave it.' });
    return { calls: [call], after: withdraw().then(() => {}) };
  };
  expect((await tolva.ask('Go')).text).toBe('I leave it.');
  expect(readResult()).toMatch(REFUSAL);
  expect(service.callCount).toBe(0);
});

test.each([
  ...withdrawals,
  // While a bot is running, its place of work cannot change.
  ['the bot works elsewhere', runCommand, () => changeBot({ computer: 'browser' })] as const,
])('an approved call is not made if %s meanwhile', async (_, call, withdraw) => {
  model.replies = [{ calls: [call] }, { text: 'I leave it.' }];
  const question = await tolva.ask('Go');
  // Makes sure that the turn has really stopped at a card. Otherwise the change would come after
  // the call and prove nothing.
  expect(question.card?.requestType).toBe('permission');
  await withdraw();
  expect((await allow(question)).at(-1)?.text).toBe('I leave it.');
  expect(readResult()).toMatch(REFUSAL);
  expect(service.callCount).toBe(0);
});

test('a call that has waited behind a question gets a refusal as its result', async () => {
  model.replies = [{ calls: [addNote, openPage] }, { text: 'I leave it.' }];
  const question = await tolva.ask('Go');
  // The open card belongs to the note, the first of the two calls. The page waits behind it and
  // loses its right meanwhile.
  await changeBot({ browser: false });
  await allow(question);
  // The approved note is still made. Only one answer was given, yet the bot became idle, so the
  // page was refused without a card of its own.
  expect(service.notes).toEqual(['Call Ann']);
  expect(readResult()).toMatch(REFUSAL);
});
