// @vitest-environment jsdom
import { expect, it } from 'vitest';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Device } from '../../engine/records/workspaceTypes';
import { connectedEngine, settle } from './testEngine';

const instances = [{ instanceId: 'new' }] as ProviderInstance[];
const devices = [{ id: 'new' }] as Device[];

it('loads all lists again when events were missed', async () => {
  const { engine, calls, page } = await connectedEngine();
  // Read before the event, because the counter is compared with its earlier value.
  const { inboxChanges } = engine.get();
  calls.getInstances.mockResolvedValue(instances as never);
  calls.getDevices.mockResolvedValue(devices as never);
  // Stands for the stream reporting that its events no longer suffice and the state has to be
  // fetched again.
  await page.stream?.onSnapshotRequired();
  await settle();
  expect(engine.get()).toMatchObject({ instances, devices, inboxChanges: inboxChanges + 1 });
});

it('keeps the newest list when an older response arrives later', async () => {
  const { engine, calls, page } = await connectedEngine();
  let answerLate = (_instances: ProviderInstance[]) => {};
  // The first request stays open until `answerLate` is called, while later ones get `instances` at
  // once.
  calls.getInstances.mockReturnValueOnce(
    new Promise((resolve) => (answerLate = resolve as never)) as never,
  );
  calls.getInstances.mockResolvedValue(instances as never);
  page.emit({ type: 'other', kind: 'instances' }, { type: 'other', kind: 'instances' });
  await settle();
  // The older request ends last and with an empty list, which must not replace the newer result.
  answerLate([]);
  await settle();
  expect(engine.get().instances).toEqual(instances);
});
