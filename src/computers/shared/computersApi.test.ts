/*
 * Runs the requests for computers against stubbed answers, and checks the codes of their errors
 * and the limits put on values from the engine. Enrollment codes are parsed directly, with a fixed
 * current time.
 */
import { expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import {
  bindComputer,
  loadAuditLog,
  parseEnrollCode,
  putToSleep,
  wakeComputer,
} from './computersApi';
import { readComputer } from './testing/readComputers';

it('reports the codes of failed requests, and a busy computer that sleeps later', async () => {
  const computer = readComputer({ generation: 3 });
  // The answers are used in order, one for each request below: sleep, sleep, wake, audit log and
  // binding.
  const sent = stubFetch(
    { status: 409, body: { code: 'Busy' } },
    { status: 500 },
    { body: { status: 'dancing', estimatedReadyMs: 500_000 } },
    new Error('cut'),
    { status: 403 },
  );
  expect(await putToSleep(computer)).toEqual({ deferred: true });
  await expect(putToSleep(computer)).rejects.toMatchObject({ code: 'unavailable', status: 500 });
  // The unknown status falls back to "booting", and the estimate of 500 seconds is cut to 120.
  expect(await wakeComputer(computer)).toEqual({ status: 'booting', estimatedReadyMs: 120_000 });
  expect(sent[2]?.headers.get('idempotency-key')).toMatch(/^t21_[\da-f]{24}$/);
  expect(sent[2]?.body).toMatchObject({ generation: 3 });
  await expect(loadAuditLog(computer)).rejects.toMatchObject({ code: 'network', status: 0 });
  const request = { mode: 'auto', accessLevel: 'ask' } as const;
  await expect(bindComputer('auto', request)).rejects.toMatchObject({ code: 'unauthorized' });
});

it('limits the lifetime of an enrollment code to ten minutes', () => {
  const life = (answer: object) => parseEnrollCode({ code: 'A', ...answer }, 1000).expiresAt - 1000;
  expect(life({ ttlSec: 3600 })).toBe(600_000);
  expect(life({ ttlSec: 60 })).toBe(60_000);
  // An expiry of 500 is already past at time 1000, so the default lifetime applies.
  expect(life({ expiresAt: 500 })).toBe(600_000);
  expect(() => parseEnrollCode({ token: 'a b' }, 0)).toThrow('invalid_response');
});
