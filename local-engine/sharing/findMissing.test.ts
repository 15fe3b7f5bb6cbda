/*
 * Checks through the engine's HTTP interface which folders and apps a bot would lack. Each test
 * gets its own `Lending` and a temporary home folder, which the hooks create and remove around it.
 * The names go out in one request, and the expected answer is the missing ones, spelled and
 * ordered as they were sent.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SshHost } from '../integrations/computers/testing/sshHost';
import { Lending } from './testSharing';

let lending: Lending;
let home: string;
beforeEach(async () => {
  lending = await Lending.start();
  home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
  // On POSIX systems `homedir()` reads `HOME`, so `~` leads to the temporary folder.
  vi.stubEnv('HOME', home);
  mkdirSync(join(home, 'Müller, Söhne & Co'));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await lending.remove();
  rmSync(home, { recursive: true });
});

const findMissing = async (kind: string, names: string[], { tolva, botId } = lending) => {
  const path = `/api/bot-invites/sponsor/missing-${kind}`;
  return (await tolva.call('POST', path, { bot_id: botId, names })).body.missing;
};

test('finds the folders that are not on the computer on which the bot works', async () => {
  // `~/Müller` is only the beginning of an existing name, so it must count as missing.
  const folders = ['~/Müller, Söhne & Co', home, '~/Müller', '~/office'];
  expect(await findMissing('folders', folders)).toEqual(['~/Müller', '~/office']);

  const host = await SshHost.start();
  const { tolva, botId } = lending;
  const path = '/api/tolva-vps/servers';
  const { id } = (await tolva.call<{ server: { id: string } }>('POST', path, host.fields)).body
    .server;
  // The first call returns the host's fingerprint, and the second sends it back to trust that key.
  const { hostKeyFingerprint } = (await tolva.call('POST', `${path}/${id}/test`, {})).body;
  await tolva.call('POST', `${path}/${id}/test`, { trustHostKey: true, hostKeyFingerprint });
  await tolva.call('PATCH', `/api/bots/${botId}`, { computer: 'cloud' });
  // `office` now exists on the server only, so its absence from the answer shows that the server
  // was searched.
  mkdirSync(join(host.folder, 'office'));
  expect(await findMissing('folders', ['~/office', '~/Müller'])).toEqual(['~/Müller']);
  await host.remove();
});

test('tells other people nothing about the folders of the computer', async () => {
  const { guest } = lending;
  const [bot] = await guest.bots();
  const request = { bot_id: bot?.id, names: [home, '~/Müller'] };
  const path = '/api/bot-invites/sponsor/missing-folders';
  // `home` exists, but is reported like `~/Müller`, so the answer reveals nothing.
  expect((await guest.call('POST', path, request)).body.missing).toEqual(request.names);
});

test('finds the apps that are not connected, or switched off for the bot', async () => {
  const { tolva, botId } = lending;
  for (const name of ['notes', 'diary']) {
    await tolva.call('POST', '/api/mcp/servers', { name, type: 'http', url: 'http://127.0.0.1:9' });
    await tolva.call('PATCH', `/api/mcp/servers/${name}`, { enabled: true });
  }
  await tolva.call('PATCH', `/api/bots/${botId}`, { mcpServers: ['notes'] });
  // `Notes` matches `notes` despite its capital, `diary` is enabled but not in the bot's list, and
  // `GitHub` was never added.
  expect(await findMissing('apps', ['Notes', 'diary', 'GitHub'])).toEqual(['diary', 'GitHub']);
});
