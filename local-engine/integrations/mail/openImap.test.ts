import { expect, test } from 'vitest';
import { expectOthersAnswered } from '../../../src/engine/testSpeed';
import { type MailSignIn, openImap } from './openImap';
import { TestMailServer } from './testMailServer';

test.each(['LOGIN', 'EXAMINE'] as const)(
  'gives up a server that never completes %s, although it keeps sending',
  async (command) => {
    const server = new TestMailServer('open sesame');
    await server.start();
    server.hangsAt = command;
    const { ports, password } = server;
    const [imap, smtp] = [ports.imap, ports.smtp].map((port) => ({ host: '127.0.0.1', port }));
    const signIn = { imap, smtp, address: 'anna@example.org', password } as MailSignIn;
    const opening = openImap(signIn, { maxDuration: 500 }).then((inbox) =>
      inbox.mailboxOpen('INBOX', { readOnly: true }),
    );
    await expect(opening).rejects.toThrow();
    server.stop();
  },
);

test.each([
  ['a greeting', 'GREETING', 'Hello '],
  ['an answer', 'LOGIN', 'Hello '],
  ['an answer with many parts', 'LOGIN', '() '],
])(
  'gives up a server that sends %s without end, before it fills the memory',
  async (_, at, text) => {
    const server = new TestMailServer('open sesame');
    await server.start();
    server.endlessAnswers[at] = text;
    const imap = { host: '127.0.0.1', port: server.ports.imap };
    const signIn = { imap, address: 'anna@example.org', password: server.password };
    await expectOthersAnswered(() => expect(openImap(signIn)).rejects.toThrow());
    expect(server.sentBytes).toBeLessThan(100 * 1024 * 1024);
    server.stop();
  },
);
