import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { workspaceOf } from '../../context';
import { toolCall } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { Lending } from '../../sharing/testSharing';
import type { MessageRecord } from '../../wire';
import { addFile, toAttachment } from '../files/files';
import { findNote, listNotes } from '../memory/memory';
import { addSkill } from '../skills/skills';
import { addMessage } from '../threads/messages';
import { createThread, requireThread } from '../threads/threads';
import { changeSecret, hideVaultValues, listSecrets } from './secrets';

// Whatever cuts, escapes or formats a text hides secrets first, because a part of one is not
// recognised.

const password = 'DOMAIN\\kite77"*$x_';
/** Longer than every text that is cut. */
const token = Array.from({ length: 100 }, (_, index) => `kite${index}`).join('-');

let lending: Lending;
let owner: ReturnType<typeof workspaceOf>;
beforeEach(async () => {
  lending = await Lending.start();
  owner = workspaceOf(lending.tolva.engine, LOOPBACK_ACCOUNT);
  for (const value of [password, token]) {
    const secret = { name: value.slice(0, 6), value, bots: [lending.botId] };
    await lending.tolva.call('POST', '/api/vault/secrets', secret);
  }
});
afterEach(() => lending.remove());

test('the parts of a prompt decrypt the vault once, and a new value is hidden at once', () => {
  const decrypt = vi.spyOn(owner.vault, 'decrypt');
  const text = `Use ${token} and not sesame-4711`;
  expect(hideVaultValues(owner, text)).toBe('Use ••• and not sesame-4711');
  const { length } = decrypt.mock.calls;
  expect(hideVaultValues(owner, text)).toBe('Use ••• and not sesame-4711');
  expect(decrypt).toHaveBeenCalledTimes(length);
  const [secret] = listSecrets(owner, 'secret');
  changeSecret(owner, 'secret', `${secret?.id}`, { value: 'sesame-4711' });
  expect(hideVaultValues(owner, text)).toContain('and not •••');
});

test('a long token is neither in the title of a chat, nor in the log, nor in an export', async () => {
  const { tolva, botId, model } = lending;
  const { id } = createThread(owner, { botId, title: 'New chat' });
  // The second request asks for a better title.
  model.replies = [{ text: `I have it: ${password}` }, { text: '' }];
  await tolva.send(`Use ${token}`, { threadId: id });
  await tolva.waitUntilIdle(id);
  await lending.waitForRequests(2);
  expect(JSON.stringify(model.requests[1])).not.toContain('kite');
  const notes = listNotes(owner, botId).map(({ path }) => findNote(owner, botId, path)?.text);
  const { body, headers } = await tolva.call('GET', `/api/tolva-export/thread/${id}`);
  const seen = [
    requireThread(owner, id).title,
    notes.join('\n'),
    body,
    headers.get('content-disposition'),
  ];
  expect(seen).toEqual(seen.map(() => expect.not.stringMatching(/kite/)));
  expect(seen.slice(0, 2)).toEqual(['Use •••', expect.stringContaining('Use •••')]);
  expect(body).toContain('I have it: •••');
});

test('a guest finds no password in titles, file names, tool results and pages of a lent chat', async () => {
  const { botId, tolva } = lending;
  const { id } = createThread(owner, { botId, title: `About ${password}` });
  const content = new TextEncoder().encode('Assam');
  const file = await addFile(owner, { name: `${password}.txt`, mime: 'text/plain', content });
  const tag = `<attached-file path="${file.path.replaceAll('"', '&quot;')}" name="a.txt" />`;
  const output = JSON.stringify({ login: password });
  for (const message of [
    { text: `See ${tag}`, attachments: [toAttachment(file)] },
    { text: `**${password.replace(/[\\*$]/g, '\\$&')}**` },
    { text: '', kind: 'activity', tool: { name: 'read', label: password, ok: true, output } },
    { text: '', html: { html: `<b>${password.replace('"', '&quot;')}</b>`, title: password } },
  ])
    addMessage(owner, id, { role: 'bot', ...message });
  const { taken } = await lending.lend({
    history_scope: 'full_history',
    include_action_logs: true,
    capability_overrides: { allow_shared_files: true },
  });
  const threads = tolva.engine.db.all<{ id: string; title: string }>(
    'SELECT id, title FROM threads WHERE botId = ?',
    String(taken.redeemer_bot_id),
  );
  const copy = threads.find(({ title }) => title === 'About •••');
  const path = `/api/threads/${copy?.id}/messages`;
  const { messages } = (await lending.guest.call<{ messages: MessageRecord[] }>('GET', path)).body;
  expect(messages).toHaveLength(4);
  expect(JSON.stringify(messages)).not.toContain('kite');
  const [{ id: first = '' } = {}] = messages;
  const address = `${tolva.url}${path}/${first}/file`;
  const response = await fetch(address, { headers: lending.guest.headers });
  expect(await response.text()).toBe('Assam');
});

test('a guest finds no password or key in what a lent bot knows', async () => {
  const { tolva, botId } = lending;
  const key = 'ghp_kite5d6e7f8a9b0c1d2e3f4a5b6c7d8e9f0a1b';
  const secrets = `It is ${password}.\n\nOr ${key}.\n\nWarm the pot.`;
  const path = `/api/bots/${botId}`;
  await tolva.call('PATCH', path, { instructions: `Instructions: ${secrets}` });
  await tolva.call('PUT', `${path}/memory/file`, { path: MAIN_NOTE, text: `Note: ${secrets}` });
  addSkill(owner, botId, { name: 'tea', text: `Skill: ${secrets}` });
  const file = { mime: 'text/plain', content: Buffer.from(`File: ${secrets}`), botId };
  await addFile(owner, { ...file, name: 'tea.txt' });
  await addFile(owner, { ...file, name: `${password}.txt` });
  await lending.lend({
    include_knowledge: true,
    capability_overrides: { allow_shared_files: true },
  });
  const calls = [toolCall('skill', { name: 'tea' }), toolCall('read_file', { name: 'tea.txt' })];
  await lending.ask('/tea How?', { calls }, { text: 'Warm the pot.' });
  const request = JSON.stringify(lending.model.requests.at(-1));
  expect(request).not.toContain('kite');
  for (const name of ['Instructions', 'Note', 'Skill', 'File'])
    expect(request).toContain(`${name}: It is •••.\\n\\n•••\\n\\nWarm the pot.`);
});

test('a guest gets only those files of a lent chat that contain no password or key', async () => {
  const { tolva, botId } = lending;
  const { threadId } = await tolva.mainBot();
  const texts = {
    'tea.txt': 'Assam',
    'login.txt': `It is ${password}`,
    'key.txt': `AGE-SECRET-KEY-1`,
  };
  for (const [name, text] of Object.entries(texts)) {
    const file = await addFile(owner, {
      name,
      mime: 'text/plain',
      content: Buffer.from(text),
      botId,
    });
    addMessage(owner, threadId, { role: 'bot', text: 'See', attachments: [toAttachment(file)] });
  }
  await lending.lend({
    history_scope: 'recent_50',
    capability_overrides: { allow_shared_files: true },
  });
  const messages = (await lending.readMessages()) as unknown as MessageRecord[];
  const names = messages.flatMap(({ attachments = [] }) => attachments.map(({ name }) => name));
  expect(names).toEqual(['tea.txt']);
});

test.each([
  ['a card shows no password, cannot be allowed then, and tells a guest nothing', password, 422],
  ['a card with dots that the guest has written can be allowed', '•••', 200],
])('%s', async (_, content, status) => {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-hide-'));
  const scopes = { files: { enabled: true, access: 'read_write', folders: [folder] } };
  await lending.lend({
    capability_overrides: { allow_owner_bridge: true, computer_scopes: scopes },
  });
  const input = { path: join(folder, 'kite77.txt'), content };
  const said = await lending.ask('Write it', { calls: [toolCall('write', input)] });
  type Row = MessageRecord & { origin: { threadId: string } };
  const { body } = await lending.tolva.call<{ rows: Row[] }>('GET', '/api/inbox');
  const { card, origin } = body.rows[0] as Row;
  expect(card?.subtitle).toBe('•••');
  const path = `/api/threads/${origin.threadId}/respond`;
  const answer = { requestId: card?.requestId, behavior: 'allow' };
  const own = JSON.stringify(content);
  expect(JSON.stringify(said).replaceAll(own, '')).not.toContain('•••');
  expect((await lending.tolva.call('POST', path, answer)).status).toBe(status);
  await lending.readMessages();
  rmSync(folder, { recursive: true });
});
