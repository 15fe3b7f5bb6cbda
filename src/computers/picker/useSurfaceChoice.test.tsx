/*
 * Checks how a choice of place or access level travels through the hook to the engine, the Mac
 * gate and the bot's binding. The first tests render a cloud page through a shared helper, which
 * records the gate requests sent to a stubbed fetch. The last one works without that helper and
 * holds back the binding update to observe the order of saves. Host information lives outside
 * React, so it is reset after each test.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { setHostInfo } from '../../engine/computersOverview';
import type { EngineState } from '../../shell/engineState/types';
import { lazyFunctions } from '../../shell/screens/lazyFunctions';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { loadConnectedMacs } from '../macs/macDevicesApi';
import { useSurfaceChoice } from './useSurfaceChoice';
import type { WorkPlaces } from './workPlaces';

// The hook reads the host information while it renders. Without this reset, the cloud host set by
// showChoice would carry over into the last test, where choosing a place would then also call the
// gate.
afterEach(() => setHostInfo({}));

/** Renders the hook as on a page of the cloud, for an account with these Macs. */
async function showChoice(macs: object[], gateStatus = 200) {
  setHostInfo({ host579d: { isCloudHost: true } });
  const gates: unknown[] = [];
  // Only requests with a body are recorded and get gateStatus. Reads keep answering 200, so a test
  // can make the gate fail while the list of Macs still loads.
  vi.stubGlobal('fetch', async (path: string, { body }: RequestInit = {}) => {
    if (body) gates.push(JSON.parse(String(body)));
    const answer = path.endsWith('/computers') ? macs : {};
    return new Response(JSON.stringify(answer), { status: body ? gateStatus : 200 });
  });
  await loadConnectedMacs(true);
  const saveSurface = vi.fn(async () => true);
  const engine = { ...fakeEngine({}).state, saveSurface } as unknown as EngineState;
  const places = { bot: { id: 'b' }, current: 'browser' } as WorkPlaces;
  const { result } = renderHook(() => useSurfaceChoice(places, 't', 'bot'), {
    wrapper: ({ children }) => inWorkspace(children as ReactElement, { engine }),
  });
  // choosePlace('local') looks for its Mac in the list of the latest render. Before the list
  // arrives there is no target, and the call would save "local" as an ordinary place instead of
  // opening the gate.
  await waitFor(() => expect(result.current.macs.list?.computers).toHaveLength(macs.length));
  return { result, saveSurface, gates };
}

it('on the cloud page: uses a Mac of the account for "this computer"', async () => {
  const paused = { id: 'p', online: true, paused: true };
  // The paused Mac comes first on purpose: it is online, yet the search for a target has to skip
  // it and settle on "m".
  const { result, saveSurface, gates } = await showChoice([paused, { id: 'm', online: true }]);
  await act(() => result.current.choosePlace('local'));
  expect(gates).toEqual([{ botId: 'b', surface: 'mac', deviceId: 'm' }]);
  expect(saveSurface).not.toHaveBeenCalled();
  expect(result.current).toMatchObject({ saved: 'Bot works on this Mac', macs: { isAtMac: true } });

  // The stored place is already "browser", so leaveMac only closes the gate and saves no place.
  // The null device id does not appear in the request body.
  await act(() => result.current.leaveMac());
  expect(gates.at(-1)).toEqual({ botId: 'b', surface: 'cloud_browser' });
  expect(result.current.macs.isAtMac).toBe(false);
});

// A 404 counts as an engine that still needs its update, and other failures such as 500 as a
// refusal. After a place was saved, both end up in gateNote rather than in an error, because the
// place itself remains valid.
it.each([
  [404, /will start after the Tolva Cloud server update/],
  [500, /didn’t confirm blocking Mac tools \(HTTP 500\)\. The mode is saved/],
])(
  'keeps the saved place when blocking the Mac fails (%i), and shows a note',
  async (status, note) => {
    const { result, saveSurface } = await showChoice([], status);
    await act(() => result.current.choosePlace('chat'));
    expect(saveSurface).toHaveBeenCalledTimes(1);
    expect(result.current.saved).toBe('Saved: Chat only');
    expect(result.current.gateNote).toMatch(note);
  },
);

it('saves the access mode only after the previous choice was applied', async () => {
  let respond = () => {};
  // The promise runs its callback at once, so respond already resolves this promise when the test
  // calls it.
  const arrived = new Promise<void>((resolve) => {
    respond = resolve;
  });
  const computers = lazyFunctions.computers as NonNullable<typeof lazyFunctions.computers>;
  const mirror = vi.spyOn(computers, 'mirrorSurfaceToBinding').mockReturnValue(arrived);
  const saveApproval = vi.fn(async () => true);
  const saves = { saveSurface: async () => true, saveApproval };
  const engine = { ...fakeEngine({}).state, ...saves } as unknown as EngineState;
  const bot = { id: 'b', approvalMode: 'full' };
  const places = { bot, current: 'browser', ownMode: 'full' } as WorkPlaces;
  const { result } = renderHook(() => useSurfaceChoice(places, 't', 'bot'), {
    wrapper: ({ children }) => inWorkspace(children as ReactElement, { engine }),
  });
  await act(() => result.current.choosePlace('chat'));
  expect(mirror).toHaveBeenCalledWith('chat', 'b');
  // This call is not awaited, because it cannot finish until respond runs. The empty act after it
  // lets queued work proceed, so a save that did not wait for the binding would show up in the
  // next check.
  act(() => void result.current.chooseMode('ask'));
  await act(async () => {});
  expect(saveApproval).not.toHaveBeenCalled();
  await act(async () => respond());
  expect(saveApproval).toHaveBeenCalledTimes(1);
});
