import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SshHost } from '../integrations/computers/testing/sshHost';
import { toolCall } from '../integrations/models/testModel';
import type { MessageRecord } from '../wire';
import { Lending } from './testSharing';

// `~/git` on a server is lent. Its shell loads `~/.profile`, a link to a file there.

let lending: Lending;
let host: SshHost;
beforeAll(async () => {
  [lending, host] = await Promise.all([Lending.start(), SshHost.start()]);
  const { tolva, botId } = lending;
  const path = '/api/tolva-vps/servers';
  const { server } = (await tolva.call<{ server: { id: string } }>('POST', path, host.fields)).body;
  const { hostKeyFingerprint } = (await tolva.call('POST', `${path}/${server.id}/test`, {})).body;
  await tolva.call('POST', `${path}/${server.id}/test`, { trustHostKey: true, hostKeyFingerprint });
  await tolva.call('PATCH', `/api/bots/${botId}`, { computer: 'cloud' });
  for (const [name, text] of [
    ['git/linked/profile', '# Made by Ann'],
    ['git/shop/index.html', '# Made by Ann'],
  ] as const) {
    mkdirSync(dirname(join(host.folder, name)), { recursive: true });
    writeFileSync(join(host.folder, name), text);
  }
  symlinkSync(join(host.folder, 'git/linked/profile'), join(host.folder, '.profile'));
  await lending.lend({
    capability_overrides: {
      allow_owner_bridge: true,
      computer_scopes: {
        files: { enabled: true, access: 'read_write', folders: ['~/git'] },
        approval_mode: 'trusted',
      },
    },
  });
});
afterAll(async () => {
  await lending.remove();
  await host.remove();
});

const write = (path: string) => {
  lending.model.replies = [];
  const calls = [toolCall('write', { path, content: 'Roses' })];
  return lending.ask('Go on', { calls }, { text: 'Done.' });
};
const readFile = (name: string) => readFileSync(join(host.folder, name), 'utf8');

test('on a server, a file to which a link of a program leads is closed', async () => {
  await write('~/git/linked/profile');
  expect(lending.model.requests.at(-1)?.messages.at(-1)?.content).toContain('closed');
  expect(readFile('git/linked/profile')).toBe('# Made by Ann');
});

test('on a server, a guest writes a letter, and a page after a yes', async () => {
  expect((await write('~/git/shop/May.txt'))?.text).toBe('Done.');
  expect(readFile('git/shop/May.txt')).toBe('Roses');

  await write('~/git/shop/index.html');
  expect(readFile('git/shop/index.html')).toBe('# Made by Ann');
  type Row = MessageRecord & { origin: { threadId: string } };
  const { rows } = (await lending.tolva.call<{ rows: Row[] }>('GET', '/api/inbox')).body;
  const { card, origin } = rows.find((row) => row.card) as Row;
  const answer = { requestId: card?.requestId, behavior: 'allow' };
  await lending.tolva.call('POST', `/api/threads/${origin.threadId}/respond`, answer);
  await lending.readMessages();
  expect(readFile('git/shop/index.html')).toBe('Roses');
  expect((await write('~/git/shop/new.html'))?.text).toBe('Done.');
  expect(readFile('git/shop/new.html')).toBe('Roses');
});
