/*
 * Exercises the device actions hook against a fake engine, with the endpoint calls and the passkey
 * lookup mocked. `start` builds the engine, mounts the hook inside a workspace and returns the
 * mocks together with `result`. A test then triggers an action inside `act` and checks which calls
 * went out, which notice was set and what the hook reports. `result.current` has to be read again
 * after each action, since a render replaces the object and a stale one would miss a new `error`
 * or `stepUp`.
 */
import { act, cleanup, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import type { RequestCore } from '../../engine/client/requestCore';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import type { Session } from '../../engine/records/types';
import type { Device } from '../../engine/records/workspaceTypes';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { findStepUpDigest } from '../passkeys/stepUp';
import { useDeviceActions } from './useDeviceActions';

// Vitest hoists this call above the imports, so the hook gets the mocked module too. Each test
// that disconnects all devices sets the answer of `findStepUpDigest` itself.
vi.mock('../passkeys/stepUp');
afterEach(cleanup);

/**
 * Fills in just `id` and `current`, the fields that the hook reads. The cast hides the others, so
 * a hook that starts to read one more field would get undefined here.
 */
const device = (id: string, current = false) => ({ id, current }) as Device;
/**
 * The ids are deliberately unsorted: the tests can tell the list order (`b`, `a`) from the sorted
 * order (`a`, `b`, `me`).
 */
const all = [device('me', true), device('b'), device('a')];

function start(devices: Device[], kind: 'session' | 'loopback' = 'session') {
  const { state: engine } = fakeEngine({ devices, session: { kind } as Session });
  // The same object goes to the engine and to `mockEngineCalls`, which ties the hook's calls
  // through `engine.api` to the mocks below.
  const api = {} as RequestCore;
  // `logout` resolves to true, which the hook reads as signed out; after false it would set no
  // notice.
  const actions = { logout: vi.fn(async () => true), loadSection: vi.fn(), setNotice: vi.fn() };
  Object.assign(engine, actions, { api });
  const calls = {
    revokeDevice: vi.fn(async () => {}),
    revokeOtherDevices: vi.fn(async () => {}),
    endOtherOwnerBrowsers: vi.fn(async () => 0),
  };
  mockEngineCalls(api, calls);
  const wrapper = ({ children }: { children: ReactNode }) =>
    inWorkspace(<div>{children}</div>, { engine });
  const { result } = renderHook(useDeviceActions, { wrapper });
  return { ...actions, ...calls, result };
}

it('disconnects all other devices, and shows an error if one of them stays', async () => {
  const { result, revokeDevice, loadSection, setNotice } = start(all);
  // Just the first call, the one for `b`, fails. The expectations below show that `a` is still
  // revoked and the list reloaded before the error appears.
  revokeDevice.mockRejectedValueOnce(new EngineError('', 404));
  await act(async () => result.current.disconnectOthers());
  expect(revokeDevice.mock.calls).toEqual([['b'], ['a']]);
  expect(loadSection).toHaveBeenCalledWith('devices');
  expect(result.current.error).toBeTruthy();
  expect(setNotice).not.toHaveBeenCalled();
});

it('says whether another device or another browser of the owner was signed in', async () => {
  const { result, revokeDevice, endOtherOwnerBrowsers, setNotice } = start([device('me', true)]);
  await act(async () => result.current.disconnectOthers());
  expect(revokeDevice).not.toHaveBeenCalled();
  expect(setNotice).toHaveBeenLastCalledWith('No other active devices');
  // No other device plus 0 browsers gave the notice above. Now the sum is 0 + 1, so the success
  // notice follows although there is no device to revoke.
  endOtherOwnerBrowsers.mockResolvedValue(1);
  await act(async () => result.current.disconnectOthers());
  expect(setNotice).toHaveBeenLastCalledWith(expect.stringContaining('Other devices are disc'));
});

it('signs out everywhere only after a passkey confirmation for exactly the listed devices', async () => {
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  vi.mocked(findStepUpDigest).mockResolvedValue('digest');
  const { result, revokeOtherDevices, logout } = start(all);
  await act(async () => result.current.disconnectAll());
  // `slice(1)` drops the api argument. The ids arrive sorted, although the list holds `me`, `b`,
  // `a`.
  expect(vi.mocked(findStepUpDigest).mock.lastCall?.slice(1)).toEqual([
    'revoke_all_devices',
    { deviceIds: ['a', 'b', 'me'] },
  ]);
  // A digest halts the action: it is stored for `stepUp`, and the revocation waits for
  // `onVerified`.
  expect(revokeOtherDevices).not.toHaveBeenCalled();
  // `stepUp` has the type of `digest && …`, which includes the empty string; `|| undefined`
  // removes that so optional chaining compiles.
  await act(async () => (result.current.stepUp || undefined)?.onVerified('token'));
  expect(revokeOtherDevices).toHaveBeenCalledWith({ token: 'token', digest: 'digest' });
  expect(logout).toHaveBeenCalledOnce();
});

it('shows why the devices are still connected, and not that the passkey has failed', async () => {
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  vi.mocked(findStepUpDigest).mockResolvedValue('digest');
  const { result, revokeOtherDevices, logout } = start(all);
  // The revocation throws before `logout` is reached, so this device stays signed in as well.
  revokeOtherDevices.mockRejectedValue(new EngineError('', 429));
  await act(async () => result.current.disconnectAll());
  // A rejection would reach the passkey dialog.
  await act(async () => (result.current.stepUp || undefined)?.onVerified('token'));
  expect(result.current.error).toMatch(/^Too many requests/);
  expect(logout).not.toHaveBeenCalled();
});

it('disconnecting all devices does not sign out the owner at the engine’s computer', async () => {
  const question = vi.spyOn(window, 'confirm').mockReturnValue(true);
  // Null means that no passkey is needed, so the revocation runs straight away, without `stepUp`.
  vi.mocked(findStepUpDigest).mockResolvedValue(null);
  const { result, revokeOtherDevices, logout, setNotice } = start([device('a')], 'loopback');
  await act(async () => result.current.disconnectAll());
  expect(question).toHaveBeenCalledWith(expect.stringContaining('this computer stays'));
  expect(revokeOtherDevices).toHaveBeenCalledOnce();
  expect(logout).not.toHaveBeenCalled();
  expect(setNotice).toHaveBeenCalledWith(expect.stringContaining('All devices disconnected'));
});

it('disconnects nothing if it is unknown whether a passkey is required', async () => {
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  // A failed lookup must not count as "not required": the rejection ends the action before the
  // revocation.
  vi.mocked(findStepUpDigest).mockRejectedValue(new Error('404'));
  const { result, revokeOtherDevices } = start(all);
  await act(async () => result.current.disconnectAll());
  expect(result.current.error).toBeTruthy();
  expect(revokeOtherDevices).not.toHaveBeenCalled();
});
