/*
 * Checks which fault code each field of the server form gets and what a valid form sends. Each
 * case changes a few fields of one valid form, so the expected faults come from those fields
 * alone.
 */
import { expect, it } from 'vitest';
import { type ServerForm, validateServerForm } from './validateServerForm';

const form: ServerForm = {
  label: 'Home',
  host: 'home.example',
  port: '22',
  username: 'ann',
  authType: 'ssh_agent',
  keyPath: '',
  sshAlias: '',
};
const byKey = { authType: 'key_path' } as const;
const byAlias = { authType: 'ssh_alias' } as const;

// Null means no faults at all. An empty port is `required`, while 0 and 65536 lie just outside the
// valid range. A label may contain `|` but no backticks, and 65 characters are too many. One form
// can report several faults, as the row with two leading dashes shows.
it.each<[Partial<ServerForm>, object | null]>([
  [{}, null],
  [{ host: '[2001:db8::1]' }, null],
  [{ host: '10.0.0.256' }, { host: 'invalid_host' }],
  [{ host: '10.0.0.01' }, { host: 'invalid_host' }],
  [{ host: 'home.example;reboot' }, { host: 'metachar' }],
  [
    { host: '-oProxy=x', username: '-l' },
    { host: 'leading_dash', username: 'leading_dash' },
  ],
  [{ label: '`id`' }, { label: 'invalid_label' }],
  [{ label: 'Attic | home' }, null],
  [{ label: 'x'.repeat(65) }, { label: 'invalid_label' }],
  [{ username: '1ann' }, { username: 'invalid_username' }],
  [{ port: '' }, { port: 'required' }],
  [{ port: '0' }, { port: 'invalid_port' }],
  [{ port: '65536' }, { port: 'invalid_port' }],
  [{ ...byKey, keyPath: '~/.ssh/id_ed25519' }, null],
  [{ ...byKey, keyPath: '~/../key' }, { keyPath: 'invalid_key_path' }],
  [{ ...byKey, keyPath: 'key' }, { keyPath: 'invalid_key_path' }],
  [{ ...byKey, keyPath: '~bob/key' }, { keyPath: 'metachar' }],
  [{ ...byAlias, sshAlias: 'x proxy command y' }, { sshAlias: 'proxycommand' }],
])('validates %o', (fields, faults) => {
  expect(validateServerForm({ ...form, ...fields }).faults).toEqual(faults);
});

it('sends an IPv6 host without brackets, and only the fields of the sign-in method', () => {
  // The key path and alias are filled in although the method is `ssh_agent`, to show that they are
  // left out. The port changes from text to a number.
  const filled = { ...form, host: '[::1]', keyPath: '/key', sshAlias: 'home' };
  const { payload } = validateServerForm(filled);
  const { label, username, authType } = form;
  expect(payload).toEqual({ label, host: '::1', port: 22, username, authType });
});
