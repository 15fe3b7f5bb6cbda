/*
 * Checks that mail requests reject when a response with status 200 says `ok: false`, and which
 * message the error carries.
 */
import { expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { addEmailAccount, testEmail } from './mail';

const api = new EngineClient();

// The first row passes on the engine's own text; the second has none and gets the translated
// fallback.
it.each([
  [{ ok: false, error: 'Wrong password' }, 'Wrong password'],
  [{ ok: false }, 'The engine could not connect mail. Check the app password and servers.'],
])(
  'rejects when a mail response has status 200 but reports a failure: %j',
  async (body, message) => {
    stubFetch({ body });
    // The status 400 comes from the client, as the response itself had 200. Adding and testing an
    // account have to fail alike.
    const refusal = { message, status: 400, code: 'email_connection_failed' };
    await expect(addEmailAccount(api, {})).rejects.toMatchObject(refusal);
    await expect(testEmail(api, 'a@b.c')).rejects.toMatchObject(refusal);
  },
);
