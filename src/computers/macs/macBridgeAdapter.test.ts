// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { enrollThisMac } from './enrollThisMac';
import { adaptMacBridge, getBridgeAdapter, normalizeMacBridgeState } from './macBridgeAdapter';
import { macPanelState, macWorkState } from './macStates';

/**
 * Doubles as the engine's response and as the exact object that saveCredential should receive, so
 * its field names must suit both.
 */
const credential = { hostToken: 't', deviceId: 'm', label: 'Mac', wsUrl: '' };

/**
 * Has no resume, checkTcc or onStatusChange, which lets the tests also cover a bridge without
 * these optional methods.
 */
function playBridge(status: object = {}) {
  return {
    getStatus: vi.fn(async () => status),
    saveCredential: vi.fn(),
    setPermissions: vi.fn(),
    setKeepAwake: vi.fn(),
    pause: vi.fn(),
  };
}

/**
 * Runs both steps, the adapter's reading and the normalizing, so the table below checks them as
 * one path from raw status to state.
 */
const readState = async (status: object) =>
  normalizeMacBridgeState(await adaptMacBridge(playBridge(status)).getState?.());

// Each row holds a raw status, the expected panel state and the expected work state. The id "m/1"
// contains a slash and is refused, so that Mac still has to enroll. viewOnly cancels
// controlEnabled, which gives "view-only" instead of "working". An empty tcc with tccValid set
// means that macOS has confirmed no permission.
it.each([
  [{ relinkRequired: true, deviceId: 'm' }, 'rebind', 'off'],
  [{ deviceId: 'm/1', viewEnabled: true }, 'enroll', 'offline'],
  [{ deviceId: 'm', paused: true }, 'paused', 'paused'],
  [{ deviceId: 'm' }, 'ready', 'off'],
  [{ deviceId: 'm', controlEnabled: true }, 'ready', 'offline'],
  [
    { deviceId: 'm', viewEnabled: true, controlEnabled: true, viewOnly: true, connected: true },
    'ready',
    'view-only',
  ],
  [{ deviceId: 'm', controlEnabled: true, connected: true }, 'ready', 'working'],
  [
    { deviceId: 'm', viewEnabled: true, connected: true, tccValid: true, tcc: {} },
    'ready',
    'no-tcc',
  ],
])('reads the state of the Mac from %j', async (status, panel, work) => {
  const state = await readState(status);
  expect([macPanelState(state), macWorkState(state)]).toEqual([panel, work]);
});

it('supports both versions of the bridge interface, and creates only one adapter', () => {
  // Has to come before the globals are stubbed, as it checks the page without a bridge.
  expect(getBridgeAdapter()).toBeNull();
  const macBridge = { getState: vi.fn() };
  vi.stubGlobal('tolvaDesktop', { macBridge });
  // An object without getStatus is not taken for a bridge, so the lookup goes on to tolvaDesktop
  // and returns its macBridge unwrapped.
  vi.stubGlobal('tolvaMacBridge', {});
  expect(getBridgeAdapter()).toBe(macBridge);
  vi.stubGlobal('tolvaMacBridge', playBridge());
  const adapter = getBridgeAdapter();
  expect(adapter?.enroll).toBeDefined();
  expect(getBridgeAdapter()).toBe(adapter);
});

it('sends only changed settings, and fails if the Mac cannot be stopped', async () => {
  const bridge = playBridge();
  const adapter = adaptMacBridge(bridge);
  await adapter.setPermissions({ keepAwake: false });
  expect(bridge.setPermissions).not.toHaveBeenCalled();
  await adapter.setPermissions({ controlEnabled: false });
  expect(bridge.setPermissions.mock.calls).toEqual([[{ controlEnabled: false }]]);
  // Still one call after two updates: the second update left keepAwake out, so nothing was sent
  // for it.
  expect(bridge.setKeepAwake.mock.calls).toEqual([[false]]);
  await adapter.killSwitch();
  expect(bridge.pause).toHaveBeenCalledWith('user_kill_switch');
  await expect(adaptMacBridge({ ...bridge, pause: undefined }).killSwitch()).rejects.toThrow();
  // The played bridge has no resume. That is not an error, unlike the missing pause in the line
  // above.
  await expect(adapter.resume()).resolves.toBeUndefined();
});

// In the last row wsUrl is null, so parseCredential throws and enroll rejects before the app is
// asked to save anything.
it.each([
  ['no connection', new TypeError('gone'), 'network'],
  ['the server rejects the request', { status: 403, body: { code: 'too_many' } }, 'too_many'],
  ['the response is incomplete', { body: { ...credential, wsUrl: null } }, 'desktop_enroll_failed'],
])('reports an error instead of linking a Mac: %s', async (_, answer, error) => {
  stubFetch(answer);
  const bridge = playBridge();
  const result = await enrollThisMac(adaptMacBridge(bridge), { label: 'Mac' });
  expect(result).toMatchObject({ ok: false, error });
  expect(bridge.setPermissions).not.toHaveBeenCalled();
});

// The engine has already answered with a credential when the app fails to save it, so the last
// request must be the revoke.
it('removes a Mac from the account when its app rejects the credential', async () => {
  const sent = stubFetch({ body: credential });
  const bridge = playBridge();
  bridge.saveCredential.mockRejectedValue(new Error('locked'));
  const { error } = await enrollThisMac(adaptMacBridge(bridge), { label: 'Mac' });
  expect(error).toBe('desktop_enroll_failed');
  expect(sent.at(-1)?.path).toMatch(/mac-bridge\/devices\/[^/]+\/revoke$/);
});

// Without saveCredential the adapter has no enroll, and this has to be noticed before the engine
// is asked.
it('requests no credential if the app cannot store it', async () => {
  const sent = stubFetch({ body: credential });
  const adapter = adaptMacBridge({ getStatus: () => ({}) });
  expect((await enrollThisMac(adapter, { label: 'Mac' })).error).toBe('no_desktop_bridge');
  expect(sent).toHaveLength(0);
});

it('stops a Mac linked as view-only if its control cannot be turned off', async () => {
  // Snake case names and no label: the saved credential must still equal the constant above, with
  // "Mac" filled in as the label.
  const sent = stubFetch({ body: { host_token: 't', device_id: 'm', ws_url: '' } });
  const bridge = playBridge();
  const link = (viewOnly: boolean) =>
    enrollThisMac(adaptMacBridge(bridge), { label: 'x'.repeat(90), viewOnly });
  expect(await link(true)).toEqual({ ok: true, error: null, deviceId: 'm', unsaved: null });
  expect(sent[0]?.body).toEqual({ label: 'x'.repeat(80), platform: 'darwin', appVersion: null });
  expect(bridge.saveCredential).toHaveBeenCalledWith(credential);
  expect(bridge.setPermissions).toHaveBeenCalledWith({ viewEnabled: true, controlEnabled: false });

  bridge.setPermissions.mockRejectedValue(new Error('no'));
  // With control allowed, a failed save of the permissions is only reported, and the Mac keeps
  // running.
  expect(await link(false)).toMatchObject({ ok: true, unsaved: 'save' });
  expect(bridge.pause).not.toHaveBeenCalled();
  expect(await link(true)).toMatchObject({ ok: true, unsaved: 'save' });
  // For a view-only link the same failure could leave control on, so the Mac is paused instead. If
  // pausing fails too, unsaved changes from "save" to "stop".
  expect(bridge.pause).toHaveBeenCalledTimes(1);
  bridge.pause.mockRejectedValue(new Error('no'));
  expect(await link(true)).toMatchObject({ ok: true, unsaved: 'stop' });
});
