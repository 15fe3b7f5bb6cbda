import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { expectOthersAnswered } from '../../../src/engine/testSpeed';
import { saveTimeZone } from '../../base/texts/timeZone';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { type DnsResolver, findMailServers } from './findMailServers';
import { listMailMessages, openMailMessage } from './readMail';
import { TestMailServer } from './testMailServer';

let tolva: TestEngine;
let mail: TestMailServer;
beforeEach(async () => {
  mail = new TestMailServer('open sesame');
  await mail.start();
  tolva = await TestEngine.start();
});
afterEach(async () => {
  mail.stop();
  await tolva.remove();
});

const host = '127.0.0.1';
const add = (fields: object = {}) =>
  tolva.call('POST', '/api/email/accounts', {
    ...{ address: 'anna@example.org', password: 'open sesame' },
    ...{ imapHost: host, imapPort: mail.ports.imap, smtpHost: host, smtpPort: mail.ports.smtp },
    ...fields,
  });
const state = async () =>
  (await tolva.call<{ accounts: object[] }>('GET', '/api/email')).body.accounts;
const check = () => tolva.call('POST', '/api/email/accounts/anna%40example.org/test', {});

test('a mailbox is connected only after both servers have accepted the password', async () => {
  expect((await add({ password: 'guessed' })).body).toMatchObject({
    ok: false,
    error: expect.stringMatching(/does not accept/),
  });
  expect((await add({ smtpPort: 1 })).body).toMatchObject({
    ok: false,
    error: expect.stringMatching(/127\.0\.0\.1:1 cannot be reached/),
  });
  expect(await state()).toEqual([]);

  expect((await add()).body).toEqual({ ok: true });
  const { imap, smtp } = mail.ports;
  const servers = { incoming: `${host}:${imap}`, outgoing: `${host}:${smtp}` };
  expect(await state()).toEqual([{ address: 'anna@example.org', state: 'connected', ...servers }]);
});

test('changes the outgoing server only if it accepts the saved password', async () => {
  await add();
  const repair = async (server: object) =>
    (await tolva.call('POST', '/api/email/accounts/anna%40example.org/outgoing', server)).body;
  const before = await state();
  expect(await repair({ smtpHost: host, smtpPort: 1 })).toMatchObject({ ok: false });
  expect(await repair({ smtpHost: 'smtp.elsewhere.test' })).toMatchObject({
    error: expect.stringContaining('app password'),
  });
  expect(await state()).toEqual(before);
  const [smtpHost, smtpPort] = ['localhost', mail.ports.smtp];
  expect(await repair({ smtpHost, smtpPort, smtpSecurity: 'starttls' })).toEqual({ ok: true });
  expect(await state()).toMatchObject([{ outgoing: `localhost:${smtpPort}`, state: 'connected' }]);
});

test('a later check uses the saved password, which is never exposed', async () => {
  await add();
  mail.receivedLines.length = 0;
  tolva = await tolva.restart();
  expect((await check()).body).toEqual({ ok: true });
  expect(mail.receivedLines.join()).toContain('open sesame');

  mail.stop();
  expect((await check()).body).toMatchObject({ ok: false });
  expect(await state()).toMatchObject([{ state: 'failed', error: expect.any(String) }]);
  const seen = ['/api/email', '/api/vault', '/api/config', '/api/connectors/connected'];
  const answers = await Promise.all(seen.map((path) => tolva.call('GET', path)));
  const files = ['tolva.db', 'tolva.db-wal'].map((name) => readFileSync(join(tolva.folder, name)));
  const all = JSON.stringify(answers) + Buffer.concat(files).toString('latin1');
  expect(all).not.toContain('open sesame');
});

test('a bot reads e-mails without changing anything about them', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  await expect(listMailMessages(w, '')).rejects.toThrow(/connect one/);
  await add();
  saveTimeZone(w, 'Europe/Berlin');
  const list = await listMailMessages(w, '');
  expect(list).toBe(
    '- anna@example.org/7: 2026-12-23 11:00, Otto <otto@example.org>: The beans (unread)',
  );
  expect(await listMailMessages(w, 'tulips')).toBe('No email was found.');
  expect(await openMailMessage(w, 'anna@example.org/7')).toBe(
    'From: Otto <otto@example.org>\nSubject: The beans\n\nThey are grün.',
  );
  mail.message = {
    type: 'HTML',
    content: '<p>It&#39;s <a href=3D"https://shop.example/pay?id=3D7">your bill</a>.</p>',
  };
  expect(await openMailMessage(w, 'anna@example.org/7')).toMatch(
    /\n\nIt's your bill \(https:\/\/shop\.example\/pay\?id=7\)\.$/,
  );
  mail.message = { ...mail.message, date: 'Sat, 13 Sep 275760 00:00:00 +0000' };
  expect(await listMailMessages(w, '')).toMatch(/\/7: \?, Otto/);
  await expect(openMailMessage(w, 'otto@example.org/7')).rejects.toThrow(/No such mailbox/);
  expect(mail.receivedLines.join()).not.toMatch(/ SELECT | STORE /);
});

test('a server that lists messages without end does not fill the memory', async () => {
  await add();
  const envelope = `(NIL "${'x'.repeat(1000)}" NIL NIL NIL NIL NIL NIL NIL NIL)`;
  mail.endlessAnswers['UID FETCH'] = `* 1 FETCH (UID 7 FLAGS () ENVELOPE ${envelope})\r\n`;
  expect(await listMailMessages(workspaceOf(tolva.engine, 'local'), '')).toContain('xxx');
  expect(mail.sentBytes).toBeLessThan(100 * 1024 * 1024);
});

const hello = { type: 'PLAIN', content: 'Hello.' } as const;
const html = { type: 'HTML', content: '<p>Hello.</p>' } as const;
const notes = { type: 'PLAIN', content: 'Old notes', fileName: 'notes.txt' } as const;
const russian = '<meta charset=3D"windows-1251"><p>=CF=F0=E8=E2=E5=F2</p>';

test.each([
  ['no subject', { ...hello, subject: null }, 'Subject: (no subject)\n\nHello.'],
  [
    'an attached text before the HTML',
    { ...notes, others: [html] },
    'Subject: The beans\nAttached: notes.txt\n\nHello.',
  ],
  [
    'an empty plain text beside the HTML',
    { ...hello, content: ' =20\r\n', others: [html, notes] },
    'Subject: The beans\nAttached: notes.txt\n\nHello.',
  ],
  [
    'only an attachment',
    { ...notes, others: [{ ...notes, fileName: 'more.txt' }] },
    'Subject: The beans\nAttached: notes.txt, more.txt\n\n[This email has no text.]',
  ],
  [
    'an encoding that only the HTML names',
    { ...html, charset: '', content: russian },
    'Subject: The beans\n\nПривет',
  ],
  [
    'an encoding that the headers and the HTML name',
    { ...html, charset: 'windows-1251', content: russian },
    'Subject: The beans\n\nПривет',
  ],
])('a bot reads an email with %s', async (_, message, expected) => {
  await add();
  mail.message = message;
  const w = workspaceOf(tolva.engine, 'local');
  expect(await openMailMessage(w, 'anna@example.org/7')).toBe(
    `From: Otto <otto@example.org>\n${expected}`,
  );
  if (message.type === 'PLAIN') expect(await listMailMessages(w, '')).not.toContain('undefined');
});

test('e-mails that take seconds to read keep nobody waiting', async () => {
  await add();
  const w = workspaceOf(tolva.engine, 'local');
  mail.message = { ...hello, subject: '=?utf-8?q?a?= '.repeat(570_000) };
  await expectOthersAnswered(async () => {
    expect(await listMailMessages(w, '')).toMatch(/^- anna@example\.org\/7: .*: a+… \(unread\)$/);
  });
  mail.message = { ...hello, encoding: '('.repeat(100_000) };
  await expectOthersAnswered(async () => {
    expect(await openMailMessage(w, 'anna@example.org/7')).toMatch(/\n\nHello\.$/);
  });
});

test('a bot reads one mailbox while another is out of reach, and learns which one', async () => {
  const other = new TestMailServer('open sesame');
  await other.start();
  await add({ address: 'a@example.org', imapPort: other.ports.imap, smtpPort: other.ports.smtp });
  await add();
  const w = workspaceOf(tolva.engine, 'local');
  other.password = 'changed';
  const list = await listMailMessages(w, '');
  expect(list).toMatch(/^- anna@example\.org\/7: .*\n\nThe mailbox a@example\.org .*password/);
  other.stop();
  expect(await listMailMessages(w, '')).toMatch(/^- anna.*\n\nThe mailbox a@example\.org cannot/);
  mail.stop();
  await expect(listMailMessages(w, '')).rejects.toThrow(/a@example\.org .*\n.*anna@example\.org /);
});

const createDns = (exchange: string, services: Record<string, string> = {}): DnsResolver => ({
  resolveMx: async () => [{ exchange }],
  async resolveSrv(name) {
    const found = Object.entries(services).find(([service]) => name.startsWith(`_${service}.`));
    if (!found) throw new Error('ENOTFOUND');
    return [{ name: found[1], port: 1993 }];
  },
});

test.each([
  ['a known provider', createDns('aspmx.l.google.com'), 'imap.gmail.com', 993],
  [
    'a server of the same domain',
    createDns('mx.acme.org', { imaps: 'post.acme.org' }),
    'post.acme.org',
    1993,
  ],
  [
    'a server of another domain',
    createDns('mx.acme.org', { imaps: 'mail.evil.org' }),
    'imap.acme.org',
    993,
  ],
  [
    'a domain with a similar name',
    createDns('mx.acme.org', { imaps: 'evil-acme.org' }),
    'imap.acme.org',
    993,
  ],
  ['a domain that resembles a provider', createDns('mx.evil-google.com'), 'imap.acme.org', 993],
])('if DNS names %s, the incoming mail server is %s', async (_, service, imapHost, port) => {
  const { imap } = await findMailServers('anna@ACME.org', service);
  expect(imap).toEqual({ host: imapHost, port });
});
