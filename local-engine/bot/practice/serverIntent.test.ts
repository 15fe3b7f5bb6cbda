import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, test } from 'vitest';
import { SshHost } from '../../integrations/computers/testing/sshHost';
import { TestEngine } from '../../testEngine';
import { parseServerIntent } from './serverIntent';

it.each([
  ['List the files on my server', 'read ~'],
  ['What files are on the server in /var/log?', 'read /var/log'],
  ['please read notes.txt from my server', 'read notes.txt'],
  ['покажи файлы на моём сервере', 'read ~'],
  ['Run ls -la on my server.', 'bash ls -la'],
  ['run the command `df -h | sort` on the server', 'bash df -h | sort'],
  ['On my server, run uptime', 'bash uptime'],
  ['выполни uptime на сервере', 'bash uptime'],
  ['Show me the files of this chat', null],
  ['What does a server cost?', null],
  ['We run late, tell Anna', null],
])('parses “%s” as the server action: %s', (text, wanted) => {
  const intent = parseServerIntent(text);
  expect(intent && [intent.tool, ...Object.values(intent.input)].join(' ')).toBe(wanted);
});

it.each([
  ['What is in the file notes.txt?', 'notes.txt'],
  ['Open example.org', undefined],
  ['Show me the files of this chat', undefined],
])('a bot that works on a server looks for files there: %s', (text, place) => {
  expect(parseServerIntent(text)).toBeNull();
  expect(parseServerIntent(text, true)?.input.path).toBe(place);
});

describe('with a connected server', () => {
  let tolva: TestEngine;
  let host: SshHost;
  beforeEach(async () => {
    [tolva, host] = await Promise.all([TestEngine.start({ isTest: false }), SshHost.start()]);
  });
  afterEach(() => Promise.all([tolva.remove(), host.remove()]));

  const post = <Body>(path: string, body: object) => tolva.call<Body>('POST', path, body);

  async function addTrusted(fields: object = {}): Promise<string> {
    const servers = '/api/tolva-vps/servers';
    const { body } = await post<{ server: { id: string } }>(servers, { ...host.fields, ...fields });
    const check = `${servers}/${body.server.id}/test`;
    const { hostKeyFingerprint } = (await post<{ hostKeyFingerprint: string }>(check, {})).body;
    await post(check, { trustHostKey: true, hostKeyFingerprint });
    return body.server.id;
  }

  test('the practice bot uses only its chosen server, and asks before it runs a command', async () => {
    const bot = await tolva.mainBot();
    const list = 'List the files on my server';
    expect((await tolva.ask(list)).text).toContain('No server is connected yet');
    const id = await addTrusted();
    expect((await tolva.ask(list)).text).toContain(
      "**Workshop**, but I'm not set up to work there yet",
    );

    const place = { mode: 'cloud_computer', accessLevel: 'ask', botId: bot.id };
    await post(`/api/computers/${id}/binding`, place);
    writeFileSync(join(host.folder, 'notes.txt'), 'Water the beans');
    expect((await tolva.ask(list)).text).toContain('notes.txt');
    expect((await tolva.ask('help')).text).toContain('list the files on my server');

    const { card } = await tolva.ask('Run touch done.txt && echo made on my server');
    expect(card).toMatchObject({ subtitle: 'touch done.txt && echo made' });
    expect(existsSync(join(host.folder, 'done.txt'))).toBe(false);
    const answer = { requestId: card?.requestId, behavior: 'allow' };
    await post(`/api/threads/${bot.threadId}/respond`, answer);
    expect((await tolva.waitUntilIdle()).at(-1)?.text).toContain('made');
    expect(existsSync(join(host.folder, 'done.txt'))).toBe(true);

    // A thread that works in the browser does not use the server.
    const thread = `/api/bots/${bot.id}/tasks/${bot.threadId}`;
    await tolva.call('PATCH', thread, { surface: 'browser' });
    expect((await tolva.ask(list)).text).toContain('not set up to work there');
  });

  test('all lists show the same place of work, however it was chosen', async () => {
    const bot = await tolva.mainBot();
    const id = await addTrusted();
    await addTrusted({ username: 'bob', label: 'Attic' });
    const read = async () => {
      const { activeBinding } = (await tolva.call('GET', `/api/computers?botId=${bot.id}`)).body;
      const { rows } = (await tolva.call<{ rows: object[] }>('GET', '/api/computers/bots')).body;
      return { binding: activeBinding, row: rows[0] };
    };
    expect(await read()).toMatchObject({ binding: { mode: 'auto' }, row: { kind: 'auto' } });

    await tolva.call('PATCH', `/api/bots/${bot.id}`, { computer: 'cloud' });
    expect(await read()).toMatchObject({
      binding: { mode: 'cloud_computer', computerId: id, accessLevel: 'ask' },
      row: { kind: 'vps', state: 'ready', name: 'Workshop' },
    });
    await tolva.call('PATCH', `/api/bots/${bot.id}`, { computer: 'browser', approvalMode: 'full' });
    expect(await read()).toMatchObject({
      binding: { mode: 'cloud_browser', computerId: null, accessLevel: 'full_access' },
      row: { kind: 'browser' },
    });

    // When its server is removed, the bot keeps its setting and is not moved to another server.
    const place = { mode: 'cloud_computer', accessLevel: 'ask', botId: bot.id };
    await post(`/api/computers/${id}/binding`, place);
    await post(`/api/tolva-vps/servers/${id}/archive`, {});
    expect((await read()).row).toMatchObject({ kind: 'vps', state: 'none', name: null });
  });
});
