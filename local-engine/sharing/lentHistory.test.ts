/*
 * Fills the owner's main conversation with tool steps and attached files, lends the bot with its
 * full history, and compares what arrives in the lent messages. The messages must be stored before
 * lending. One `Lending` serves the whole file, so a further test would find the messages of this
 * one.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import type { MessageRecord } from '../wire';
import { addFile, toAttachment } from '../workspaces/files/files';
import { addMessage } from '../workspaces/threads/messages';
import { Lending } from './testSharing';

let lending: Lending;
beforeAll(async () => {
  lending = await Lending.start();
});
afterAll(() => lending.remove());

test('a lent history holds nothing of files that are closed by their names', async () => {
  const { tolva } = lending;
  const { threadId } = await tolva.mainBot();
  const owner = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // The prefix of each output tells whether it should arrive. The closed names stand in different
  // places: in the label, in a command, and in a path whose label says only `plan`. The open steps
  // mention passwords merely in a source file's name, a question or a web address.
  const steps: [label: string, input: Record<string, string>, output: string][] = [
    ['read · ~/git/shop/.env', {}, 'closed-1'],
    ['bash · Look', { command: 'cd ~/git/shop && cat config/credentials' }, 'closed-2'],
    ['read · plan', { path: '/home/ann/My Passwords 2024.csv' }, 'closed-3'],
    ['read · ~/git/shop/src/ResetPassword.tsx', {}, 'open-1'],
    ['web_search · How do I store passwords?', { query: 'store a password' }, 'open-2'],
    ['open · https://shop.example/password', {}, 'open-3'],
  ];
  for (const [label, input, output] of steps)
    addMessage(owner, threadId, {
      role: 'bot',
      kind: 'activity',
      text: '',
      tool: { name: 'read', label, ok: true, output },
      call: { id: 'call', name: 'read', input },
    });
  // All three files have the same content, so only their names can decide which one is lent.
  for (const name of ['passwords.txt', '.env', 'prices.txt']) {
    const content = Buffer.from('kite77');
    const file = await addFile(owner, { name, mime: 'text/plain', content });
    addMessage(owner, threadId, { role: 'user', text: 'See', attachments: [toAttachment(file)] });
  }
  // Logs and files are both shared; otherwise steps and attachments would be left out altogether,
  // whatever their names.
  await lending.lend({
    history_scope: 'full_history',
    include_action_logs: true,
    capability_overrides: { allow_shared_files: true },
  });
  const messages = (await lending.readMessages()) as unknown as MessageRecord[];
  const outputs = messages.flatMap(({ tool }) => tool?.output ?? []);
  // The filter ignores outputs that the test did not add, and the comparison also checks that the
  // order is kept.
  expect(outputs.filter((output) => /^(closed|open)-/.test(output))).toEqual([
    'open-1',
    'open-2',
    'open-3',
  ]);
  const names = messages.flatMap(({ attachments = [] }) => attachments.map(({ name }) => name));
  expect(names).toEqual(['prices.txt']);
});
