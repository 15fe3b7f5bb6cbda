/*
 * Checks the validation of the mailbox form, the payload it produces and the selection of working
 * accounts. The cases start from a valid form and change only the fields under test.
 */
import { expect, it } from 'vitest';
import {
  connectedMailboxes,
  emptyMailbox,
  type MailboxFields,
  validateMailbox,
} from './mailboxFields';

/**
 * The defaults are valid on purpose although the ports are 'x': a port is not looked at while its
 * host is empty. The spaces around the address have to be trimmed, and the password is a single
 * space.
 */
const check = (fields: Partial<MailboxFields> = {}) =>
  validateMailbox({
    ...emptyMailbox,
    ...{ address: ' anna@example.com ', password: ' ' },
    ...{ imapHost: '', imapPort: 'x', smtpHost: '', smtpPort: 'x', ...fields },
  });
/**
 * The first 14 characters are enough to tell the messages apart.
 */
const errorOf = (fields: Partial<MailboxFields>) => {
  const checked = check(fields);
  return checked.ok ? null : checked.error.slice(0, 14);
};

it.each<[Partial<MailboxFields>, string | null]>([
  [{}, null],
  [{ address: 'anna@example' }, 'Введите адрес '],
  [{ address: 'a b@example.com' }, 'Введите адрес '],
  [{ password: '' }, 'Введите пароль'],
  [{ imapHost: 'mail.example.com' }, 'Проверьте IMAP'],
  [{ imapHost: 'localhost', imapPort: '993' }, 'Проверьте IMAP'],
  [{ imapHost: '-a.example.com', imapPort: '993' }, 'Проверьте IMAP'],
  [{ smtpHost: 'mail.example.com', smtpPort: '0' }, 'Проверьте SMTP'],
  [{ smtpHost: 'mail.example.com', smtpPort: '65536' }, 'Проверьте SMTP'],
  [{ smtpHost: 'mail.example.com', smtpPort: '4.5' }, 'Проверьте SMTP'],
])('reports the first invalid field in %o', (fields, expected) => {
  expect(errorOf(fields)).toBe(expected);
});

// An empty port turns into the default 993, and a server that is not filled in leaves no keys in
// the payload at all.
it('sends the password as typed, and only the servers that are filled in', () => {
  expect(check()).toEqual({ ok: true, payload: { address: 'anna@example.com', password: ' ' } });
  expect(
    check({ imapHost: ' mail.example.com ', imapPort: '', smtpHost: 'a.b', smtpPort: '587' }),
  ).toMatchObject({
    payload: {
      ...{ imapHost: 'mail.example.com', imapPort: 993 },
      ...{ smtpHost: 'a.b', smtpPort: 587, smtpSecurity: 'tls' },
    },
  });
});

// 'Ready' passes because case is ignored, while account c fails on its error despite a working
// state.
it('counts a mailbox as connected only if it has no error', () => {
  const account = (address: string, state: string, error?: string) => ({ address, state, error });
  const accounts = [account('a', 'Ready'), account('b', 'failed'), account('c', 'ok', 'No answer')];
  expect(connectedMailboxes({ state: 'connected', accounts })).toEqual(['a']);
  expect(connectedMailboxes(null)).toEqual([]);
});
