import { expect, test } from 'vitest';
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
    const opening = openImap(signIn, 500).then((inbox) =>
      inbox.mailboxOpen('INBOX', { readOnly: true }),
    );
    await expect(opening).rejects.toThrow();
    server.stop();
  },
);
