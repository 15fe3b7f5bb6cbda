import { expect, it } from 'vitest';
import { getErrorCode, validateTolvaServerOrigin } from './serverOrigin';

const clouds = ['https://tolva.example', 'https://fallback.example'];

it.each([
  ['  https://Desk.Example.org:443/pair?x#y ', 'custom-https', 'Tolva HTTPS (desk.example.org)'],
  ['https://desk.example.org:8443', 'custom-https', 'Tolva HTTPS (desk.example.org:8443)'],
  [
    'https://mac.tail1.ts.net:8443',
    'tailscale-https',
    'Tolva Tailscale HTTPS (mac.tail1.ts.net:8443)',
  ],
  ['https://app.tolva.example:8443', 'tolva-cloud', 'Tolva Cloud (app.tolva.example)'],
  ['https://fallback.example', 'tolva-cloud', 'Tolva Cloud (fallback.example)'],
  ['https://nottolva.example', 'custom-https', 'Tolva HTTPS (nottolva.example)'],
  ['https://172-32-0-1.sslip.io', 'custom-https', 'Tolva HTTPS (172-32-0-1.sslip.io)'],
])('accepts %s', (input, kind, displayLabel) => {
  const check = validateTolvaServerOrigin(input, clouds);
  expect(check).toMatchObject({ kind, displayLabel });
  expect(check.origin).toBe(new URL(input.trim()).origin);
});

it.each([
  [undefined, 'ERR_EMPTY_ORIGIN'],
  ['desk.example.org', 'ERR_INVALID_URL'],
  ['http://localhost', 'ERR_CLEARTEXT_FORBIDDEN'],
  ['https://me:secret@desk.example.org', 'ERR_CREDENTIALS_IN_URL'],
  ['https://desk', 'ERR_UNTRUSTED_LAN_TLS'],
  ['https://0x7f.1', 'ERR_UNTRUSTED_LAN_TLS'],
  ['https://[::1]', 'ERR_UNTRUSTED_LAN_TLS'],
  ['https://desk.home.arpa', 'ERR_UNTRUSTED_LAN_TLS'],
  ['https://tolva.192-168-1-4.nip.io', 'ERR_UNTRUSTED_LAN_TLS'],
  ['https://172-31-255-255.sslip.io', 'ERR_UNTRUSTED_LAN_TLS'],
])('rejects %s', (input, code) => {
  let refusal: unknown;
  try {
    validateTolvaServerOrigin(input);
  } catch (error) {
    refusal = error;
  }
  expect(refusal && getErrorCode(refusal)).toBe(code);
});
