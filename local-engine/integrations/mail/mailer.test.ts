import { expect, test } from 'vitest';
import { parseMailSender } from './mailer';

test('parses the address of a mail server with its login and sender', () => {
  expect(parseMailSender('smtps://ada%40example.test:p%2Fw@mail.example.test')).toEqual({
    host: 'mail.example.test',
    port: 465,
    startsPlain: false,
    user: 'ada@example.test',
    password: 'p/w',
    from: 'ada@example.test',
  });
  const sign = 'smtps://ada%40example.test:50%off@mail.example.test';
  expect(parseMailSender(sign)).toMatchObject({ password: '50%off' });
  const relay = parseMailSender('smtp://127.0.0.1:25', 'tolva@example.test');
  expect(relay).toMatchObject({
    port: 25,
    startsPlain: true,
    user: '',
    from: 'tolva@example.test',
  });
});

test.each([
  ['mail.example.test'],
  ['https://mail.example.test'],
  // An address without a sender. Recipients could not reply to such mails.
  ['smtps://tolva:secret@mail.example.test'],
])('refuses the mail server address %s', (address) => {
  expect(parseMailSender(address)).toBeNull();
});
