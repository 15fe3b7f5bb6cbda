import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SshHost } from '../integrations/computers/testing/sshHost';
import { toolCall } from '../integrations/models/testModel';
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

test.each([['a link leads', 'git/linked/profile']])(
  'on a server, the owner is asked about a file to which %s',
  async (_, name) => {
    const calls = [toolCall('write', { path: `~/${name}`, content: 'evil()' })];
    await lending.ask('Go on', { calls }, { text: 'Done.' });
    expect(readFileSync(join(host.folder, name), 'utf8')).toBe('# Made by Ann');
  },
);

test('on a server, a guest writes a page', async () => {
  lending.model.replies = [];
  const calls = [toolCall('write', { path: '~/git/shop/index.html', content: 'Roses' })];
  await lending.ask('Go on', { calls }, { text: 'Done.' });
  expect(readFileSync(join(host.folder, 'git/shop/index.html'), 'utf8')).toBe('Roses');
});
