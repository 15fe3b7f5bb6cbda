/*
 * Checks that a nested `device` object and flat fields lead to the same sign-in state, although
 * they name the address differently.
 */
import { expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { getGithub, startGithub } from './github';

const api = new EngineClient();

it('reads a running GitHub sign-in from either response format', async () => {
  stubFetch({
    body: {
      state: 'signing-in',
      device: { userCode: 'AB  CD', verificationUri: 'https://g.example/device' },
    },
  });
  // The double space in the code has to survive. `connected` and `installing` are derived, as the
  // answer contains neither.
  expect(await getGithub(api)).toEqual({
    state: 'signing-in',
    connected: false,
    installing: true,
    userCode: 'AB  CD',
    verificationUrl: 'https://g.example/device',
  });
  // The answer names no state, yet a started sign-in counts as running. The `data:` address is
  // dropped.
  stubFetch({ body: { userCode: 'X', verificationUrl: 'data:text/html,x' } });
  expect(await startGithub(api)).toEqual({
    state: 'signing-in',
    connected: false,
    installing: true,
    userCode: 'X',
  });
});
