/*
 * Runs the provisioner against a scripted cloud, with fake timers so that no poll really waits.
 * One press starts it, runs the timers dry and returns the store's state. The scripted states go
 * through the real parser, so the tests also cover how server states become steps. The last test
 * checks the parser and the path check on their own.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { CloudProvisioner } from './CloudProvisioner';
import { cloudComputerFetch } from './cloudFetch';
import { type CloudProvisionState, parseProvisionState } from './provisionApi';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const lost = () => new EngineError('No answer', 0, 'unreachable');
const tenant = (state: string, id = 'one') =>
  parseProvisionState({ tenant: { state, tenantId: id } }, 'r');

function begin(
  answers: (CloudProvisionState | Error)[],
  reads: (CloudProvisionState | null)[] = [],
) {
  const requestedIds: string[] = [];
  const run = new CloudProvisioner({
    now: () => Date.now(),
    provision: async (id) => {
      requestedIds.push(id);
      // With no scripted answer left, a request acts as a lost connection; with no scripted read
      // left, the tenant is unknown.
      const answer = answers.shift() ?? lost();
      if (answer instanceof Error) throw answer;
      return answer;
    },
    read: vi.fn(async () => reads.shift() ?? null),
  });
  const { store } = run;
  const press = async () => {
    // The promise is awaited only after the timers have run: start() may settle only after its
    // polls, and those wait on fake timers.
    const done = run.start();
    await vi.runAllTimersAsync();
    await done;
    return store.get();
  };
  return { run, press, requestedIds, store };
}

it('checks the state of a new computer until it is ready', async () => {
  const { press } = begin([tenant('allocating')], [tenant('booting'), tenant('ready')]);
  expect(await press()).toMatchObject({
    shown: { step: 'ready', liveScreenSessionId: 'primary' },
    stall: null,
  });
});

it('reuses the request id after a lost connection, but not after a failure', async () => {
  const { press, requestedIds } = begin([lost(), tenant('needs_operator'), tenant('ready')]);
  expect(await press()).toMatchObject({ stall: 'unreachable' });
  // The lost connection gave no tenant id, so there is nothing to read and this press repeats the
  // request itself.
  expect(await press()).toMatchObject({ shown: { step: 'failed' }, error: 'needs_operator' });
  expect(await press()).toMatchObject({ shown: { step: 'ready' }, error: null });
  expect(requestedIds[1]).toBe(requestedIds[0]);
  expect(requestedIds[2]).not.toBe(requestedIds[1]);
});

it('stops after three checks of the state, and continues when the user asks again', async () => {
  const booting = [tenant('booting'), tenant('booting'), tenant('booting')];
  const { press, requestedIds } = begin([tenant('booting')], [...booting, tenant('ready')]);
  expect(await press()).toMatchObject({ stall: 'timeout', shown: { step: 'booting' } });
  // The stall leads this press to check(), whose single read takes the fourth queued state. That
  // is why only one request id was ever sent.
  expect(await press()).toMatchObject({ stall: null, shown: { step: 'ready' }, isChecking: false });
  expect(requestedIds).toHaveLength(1);
});

it('ignores a response that arrives after it was stopped', async () => {
  const { run, store } = begin([tenant('ready')]);
  const done = run.start();
  // start() runs synchronously up to the pending request, so the step is already "requested" when
  // the stop makes the answer stale.
  run.stop();
  await done;
  expect(store.get().shown?.step).toBe('requested');
});

it('reads an unknown state as "requested", and rejects paths outside its own API', async () => {
  expect(tenant('queued').step).toBe('requested');
  await expect(cloudComputerFetch('/api/bots', 'GET')).rejects.toMatchObject({ code: 'bad_path' });
});
