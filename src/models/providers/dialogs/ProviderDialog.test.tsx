/*
 * Drives the whole provider dialog through its visible buttons and labels, with stubbed engine
 * calls and fake time. open() builds the engine and settings stubs, renders the dialog and returns
 * handles to inspect them. The stubbed account stays as given until becomeReady() is called, so a
 * test controls when a reload finds it signed in. The cases cover the sign-in flows, CLI paths,
 * keys, servers, focus and disconnecting.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../../engine/errors';
import type { ProviderAuthFlow, ProviderInstance } from '../../../engine/records/providerTypes';
import { createStore } from '../../../engine/store';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import type { SettingsStore } from '../../../shell/stores/types';
import { makeInstance } from '../../testing/makeInstance';
import { ProviderDialog } from './ProviderDialog';

/**
 * Taken from the helper's second parameter, so the stubs of each test are checked against its
 * type.
 */
type Answers = Parameters<typeof mockEngineCalls>[1];

beforeEach(() => void vi.useFakeTimers());
// Unmounting comes first, so that timers cleared by the components are still the fake ones. The
// address is reset because the CLI test changes it.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  window.history.replaceState(null, '', '/');
});

const signedOut = (values: Partial<ProviderInstance> = {}) =>
  makeInstance('agent', 'Agent', {
    authenticated: false,
    authentication: { method: 'device-code', signOut: true },
    ...values,
  });
const flow = (values: Partial<ProviderAuthFlow> = {}): ProviderAuthFlow => ({
  phase: 'waiting',
  flowId: 'f1',
  authorizationUrl: 'https://maker.test/',
  expiresAt: null,
  ...values,
});

/**
 * Opens the dialog of an account. Set `fresh` to change the account that the engine returns when
 * the dialog reloads it.
 */
function open(instance: ProviderInstance, answers: Answers) {
  // The store keeps the original instance. becomeReady() does not touch it and shows only in what
  // refreshInstances returns.
  const state = createStore({ instances: [instance], bots: [], selection: null });
  let fresh = instance;
  const engine = {
    ...state,
    api: mockEngineCalls(new EngineClient(), {
      // A default that a test can override, because its own answers are spread afterwards.
      refreshProviderModels: async () => ({}),
      ...answers,
    }),
    refreshInstances: vi.fn(async () => [fresh]),
    setNotice: vi.fn(),
  };
  // A null config means that no key is saved yet, so the key form does not treat a typed key as a
  // replacement.
  const settings = {
    ...createStore({ config: null }),
    saveProviderConfig: vi.fn(async () => ({})),
    loadVoices: vi.fn(),
    loadMediaModels: vi.fn(),
  };
  const onClose = vi.fn();
  const page = render(
    inWorkspace(<ProviderDialog instance={instance} onClose={onClose} />, {
      engine: engine as unknown as EngineState,
      settingsStore: settings as unknown as SettingsStore,
    }),
  );
  return {
    ...page,
    settings,
    onClose,
    // Counts the reloads so far. said() gives the latest notice, or undefined if there was none.
    refreshed: () => engine.refreshInstances.mock.calls.length,
    said: () => engine.setNotice.mock.lastCall?.[0],
    becomeReady: () => {
      fresh = { ...instance, authenticated: true };
    },
  };
}

/**
 * The async act lets promises started by the click settle before the test goes on. A request that
 * waits for a timer still needs wait().
 */
const press = async (name: string | RegExp) => {
  await act(async () => void fireEvent.click(screen.getByRole('button', { name })));
};
/**
 * Finds the control by its label, so it works for text fields and for the select of detected CLIs.
 */
const type = (name: string, value: string) =>
  fireEvent.change(screen.getByLabelText(name), { target: { value } });
/**
 * The async variant lets promises settle between timers. Polling needs this, as the next delay is
 * set only after an answer.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const alertText = () => screen.queryByRole('alert')?.textContent;
/**
 * getByRole throws if the button is missing, so a result of false also proves that the button is
 * there.
 */
const isDisabled = (name: string) =>
  screen.getByRole<HTMLButtonElement>('button', { name }).disabled;

it('polls a device-code sign-in with longer delays after errors, then connects', async () => {
  const lost = new EngineError('', 0);
  const pollSignIn = vi.fn(async () => flow({ phase: 'succeeded' }));
  // The three rejections are used up first, so the fourth poll is the one that succeeds.
  pollSignIn.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost).mockRejectedValueOnce(lost);
  const dialog = open(signedOut(), {
    startProviderAuth: async () => flow({ kind: 'device-code', userCode: 'AB-12' }),
    getProviderAuth: pollSignIn,
  });
  await press('Start sign-in');
  expect(screen.getByText('AB-12')).toBeTruthy();
  // From here on a reload returns a signed-in account, in time for the fourth poll.
  dialog.becomeReady();
  // Each pair is a wait and the total number of polls after it. The pairs straddle each delay by
  // one millisecond: 2199 + 1 gives the first poll at 2200 ms, then come gaps of 5000, 10,000 and
  // 10,000 ms. The delay therefore no longer grows after the second error.
  for (const [ms, times] of [
    [2199, 0],
    [1, 1],
    [4999, 1],
    [1, 2],
    [9999, 2],
    [1, 3],
    [9999, 3],
    [1, 4],
  ] as const) {
    await wait(ms);
    expect(pollSignIn, `after ${ms} ms`).toHaveBeenCalledTimes(times);
    // Checked between the first failure and the second poll, to show that the user learns about
    // the retry.
    if (times === 1) expect(alertText()).toMatch(/retry automatically/);
  }
  expect(screen.getByText('Connection confirmed')).toBeTruthy();
  expect(dialog.said()).toBe('Agent connected');
});

it('ends a sign-in that the engine no longer knows', async () => {
  open(signedOut(), {
    startProviderAuth: async () => flow({ kind: 'browser' }),
    getProviderAuth: async () => {
      // A 404 ends the flow at the first poll, unlike the error with 0 in the previous test, which
      // is retried.
      throw new EngineError('', 404);
    },
  });
  await press('Start sign-in');
  await wait(2200);
  expect(screen.getByText('Sign-in incomplete')).toBeTruthy();
  expect(isDisabled('Start sign-in again')).toBe(false);
});

it('keeps a pasted code after a lost response, and connects once the engine confirms', async () => {
  // An aborted request leaves it open whether the engine received the code, so the dialog must not
  // report plain success or failure.
  const complete = vi.fn(async () => {
    throw new DOMException('', 'AbortError');
  });
  const pollSignIn = vi.fn(async () => flow({ phase: 'succeeded' }));
  const dialog = open(signedOut(), {
    startProviderAuth: async () => flow({ kind: 'paste-code' }),
    getProviderAuth: pollSignIn,
    completeProviderAuth: complete,
  });
  await press('Start sign-in');
  // Eight digits are taken for the code from an email, which is the wrong one here, so confirming
  // stays disabled.
  type('Confirmation code', '12345678');
  expect(screen.getByText(/looks like the emailed code/)).toBeTruthy();
  expect(isDisabled('Confirm sign-in')).toBe(true);
  // Long enough for a poll at the usual first delay, yet nothing is confirmed without a code.
  await wait(2200);
  expect(screen.queryByText('Connection confirmed')).toBeNull();

  type('Confirmation code', ' long-code#state ');
  await press('Confirm sign-in');
  // The blanks around the code are removed. The false marks it as a code, while the test of the
  // return address expects true in that place.
  expect(complete).toHaveBeenCalledWith('agent', 'f1', 'long-code#state', false, 90_000);
  expect(alertText()).toMatch(/not confirmed yet/);
  expect(screen.getByLabelText<HTMLTextAreaElement>('Confirmation code').value).toContain('long');
  // Forgets earlier calls, so the next check covers just the following minute.
  pollSignIn.mockClear();
  await wait(60_000);
  expect(pollSignIn).not.toHaveBeenCalled();

  // The completing request still fails on the second press. The sign-in succeeds anyway because
  // the engine now reports the account as ready.
  dialog.becomeReady();
  await press('Confirm sign-in');
  expect(screen.getByText('Connection confirmed')).toBeTruthy();
  expect(dialog.said()).toBe('Agent connected');
});

it('sends the return address as a callback URL and clears the field', async () => {
  const complete = vi.fn(async () => ({}));
  open(signedOut(), {
    startProviderAuth: async () => flow({ kind: 'callback-url' }),
    // Stays in "verifying", so the test can look at the state between sending the address and
    // being connected.
    getProviderAuth: async () => flow({ kind: 'callback-url', phase: 'verifying' }),
    completeProviderAuth: complete,
  });
  await press('Start sign-in');
  type('Return address after sign-in', 'http://localhost/?code=1');
  await press('Confirm sign-in');
  // Picks the third and fourth arguments: the entered address and the flag that marks it as a
  // callback URL.
  expect(complete.mock.lastCall?.slice(2, 4)).toEqual(['http://localhost/?code=1', true]);
  expect(screen.getByText('Checking connection')).toBeTruthy();
  expect(screen.getByLabelText<HTMLTextAreaElement>(/Return address/).value).toBe('');
});

it('cancels a running sign-in when it is removed, even if the sign-in starts later', async () => {
  const cancel = vi.fn(async () => ({}));
  // A placeholder until the promise below is created. Its executor runs at once, so answer already
  // resolves the promise when the second dialog opens.
  let answer = (_: ProviderAuthFlow) => {};
  const late = new Promise<ProviderAuthFlow>((resolve) => {
    answer = resolve;
  });
  const calls = { cancelProviderAuth: cancel, getProviderAuth: async () => flow() };
  const first = open(signedOut(), { ...calls, startProviderAuth: async () => flow() });
  await press('Start sign-in');
  first.unmount();
  // Removing the dialog must cancel the flow in the engine, and only once.
  expect(cancel).toHaveBeenCalledExactlyOnceWith('agent', 'f1');

  const second = open(signedOut(), { ...calls, startProviderAuth: () => late });
  await press('Start sign-in');
  // While the start request is pending, neither Escape nor a click on the backdrop may close the
  // dialog.
  fireEvent.keyDown(document.body, { key: 'Escape' });
  fireEvent.mouseDown(second.container.querySelector('.dialog-backdrop') as Element);
  expect(second.onClose).not.toHaveBeenCalled();
  expect(isDisabled('Close')).toBe(true);
  // The flow id is not known yet at this point. When the late answer brings "f2", that flow still
  // has to be cancelled, although the dialog is gone.
  second.unmount();
  await act(async () => answer(flow({ flowId: 'f2' })));
  expect(cancel).toHaveBeenLastCalledWith('agent', 'f2');
});

it('stops waiting for a terminal sign-in after ten minutes and shows a message', async () => {
  const checkSignIn = vi.fn(async () => ({ signedIn: false }));
  open(signedOut({ driverKind: 'claudeAgent', claudeSignIn: 'terminal' }), {
    startProviderTerminalAuth: async () => ({}),
    getProviderTerminalAuth: checkSignIn,
  });
  await press('Open Terminal to sign in');
  expect(screen.getByText('claude auth login')).toBeTruthy();
  await wait(10 * 60_000);
  // Ten minutes are 600,000 ms, so 200 checks mean one every 3000 ms. The message is expected one
  // interval later, and the button can then be used again.
  expect(checkSignIn).toHaveBeenCalledTimes(200);
  await wait(3000);
  expect(alertText()).toMatch(/within 10 minutes/);
  expect(isDisabled('Open Terminal to sign in')).toBe(false);
});

it('saves a CLI path only after that path was tested', async () => {
  // Has to be set before the dialog renders, since the form for the path belongs to the desktop
  // surface.
  window.history.replaceState(null, '', '/?surface=desktop');
  const patch = vi.fn(async () => []);
  open(makeInstance('agent', 'Agent', { available: false, cliCandidates: ['/opt/a'] }), {
    // Adds "/opt/b" to the one candidate that the instance already has.
    getCliCandidates: async () => ['/opt/a', '/opt/b'],
    testCli: async () => ({ ok: true, version: '2.1' }),
    patchInstance: patch,
  });
  // Lets the lookup finish. Before that the select has no option "/opt/b" to choose.
  await wait(0);
  type('Detected CLIs', '/opt/b');
  expect(isDisabled('Save CLI')).toBe(true);
  await press('Test CLI');
  expect(screen.getByText('CLI works · 2.1')).toBeTruthy();
  // Editing the path discards the successful test. Going back to "/opt/b" does not bring it back,
  // so the path is tested again before saving.
  type('CLI path', '/opt/c');
  expect(isDisabled('Save CLI')).toBe(true);
  type('CLI path', '/opt/b');
  await press('Test CLI');
  await press('Save CLI');
  expect(patch).toHaveBeenCalledWith('agent', { cli: '/opt/b' });
});

it('tests and saves a key, and clears the field after a failed save', async () => {
  const test = vi.fn(async () => ({ ok: false, reason: 'no credit' }));
  const key = makeInstance('claudeApi', 'Claude API', { access: 'api', available: false });
  const dialog = open(key, { testProviderKey: test });
  const field = screen.getByLabelText<HTMLInputElement>('API key');
  // The key field takes the focus when the dialog opens, and hides what is typed.
  expect([document.activeElement, field.type]).toEqual([field, 'password']);
  type('API key', ' k ');
  await press('Test key');
  // The key is trimmed, and there is no url because this provider has no address.
  expect(test).toHaveBeenCalledWith({ provider: 'anthropic', key: 'k' });
  // A failed test leaves the typed text as it was, blanks included, so it can be corrected.
  expect([alertText(), field.value]).toEqual(['Key check failed: no credit', ' k ']);

  // Only the first save fails. It clears the field but leaves the dialog open, and the second save
  // uses the default answer and closes it.
  dialog.settings.saveProviderConfig.mockRejectedValueOnce(new EngineError('', 500));
  await press('Save and connect');
  expect([field.value, dialog.onClose.mock.calls]).toEqual(['', []]);
  type('API key', 'k');
  await press('Save and connect');
  const saved = { anthropic: { key: 'k', everyClaudeBot: false } };
  expect(dialog.settings.saveProviderConfig).toHaveBeenLastCalledWith(saved);
  expect(dialog.onClose).toHaveBeenCalledOnce();
});

it('changes the address of a server, and its key only if one is entered', async () => {
  const patch = vi.fn(async () => []);
  const url = 'http://old.test/v1';
  const server = makeInstance('own', 'Own', { access: 'custom', url });
  const dialog = open(server, { patchInstance: patch });
  await press('Change address or key');
  type('OpenAI-compatible API address', 'old.test');
  expect(isDisabled('Save and connect')).toBe(true);
  type('OpenAI-compatible API address', ' http://new.test/v1 ');
  // The first save is refused, which shows two things at once: an empty key is left out of the
  // patch, and the error code becomes a readable message.
  patch.mockRejectedValueOnce(new EngineError('', 400, 'key_refused'));
  await press('Save and connect');
  expect([patch.mock.lastCall, alertText()]).toEqual([
    ['own', { url: 'http://new.test/v1' }],
    'The server does not accept this key.',
  ]);
  type('API key', ' k ');
  await press('Save and connect');
  expect(patch).toHaveBeenLastCalledWith('own', { url: 'http://new.test/v1', apiKey: 'k' });
  expect(dialog.onClose).toHaveBeenCalledOnce();
});

it('refreshes the provider after a failed check and shows the error', async () => {
  const checkInstance = vi.fn(async () => {
    throw new EngineError('', 400, 'key_refused');
  });
  const dialog = open(makeInstance('own', 'Own', { access: 'custom', url: 'http://a' }), {
    checkInstance,
  });
  await press('Check');
  // The account is reloaded although the check failed, so that the dialog can show its current
  // state.
  expect(dialog.refreshed()).toBe(1);
  expect(alertText()).toBe('The server does not accept this key.');
});

it('traps the keyboard focus and restores it on close', async () => {
  const opener = document.body.appendChild(document.createElement('button'));
  // Elements have no size in the test DOM, and the dialog does not return the focus to an
  // invisible button.
  vi.spyOn(opener, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 10, 10));
  // The dialog can return the focus only to an element that had it before opening.
  opener.focus();
  const dialog = open(signedOut({ readOnly: true }), {});
  const close = screen.getByRole('button', { name: 'Close' });
  const last = screen.getByRole('button', { name: 'Check' });
  expect(document.activeElement).toBe(close);
  // Close is the first control and Check the last, so Shift+Tab on the first and Tab on the last
  // must wrap around.
  fireEvent.keyDown(close, { key: 'Tab', shiftKey: true });
  expect(document.activeElement).toBe(last);
  fireEvent.keyDown(last, { key: 'Tab' });
  expect(document.activeElement).toBe(close);
  // Listens on the window to prove that Escape closes the dialog without reaching handlers outside
  // it.
  const outside = vi.fn();
  window.addEventListener('keydown', outside, { once: true });
  fireEvent.keyDown(close, { key: 'Escape' });
  expect([dialog.onClose.mock.calls.length, outside.mock.calls.length]).toEqual([1, 0]);
  dialog.unmount();
  expect(document.activeElement).toBe(opener);
  // The cleanup after each test removes rendered components, not an element that was added to the
  // body by hand.
  opener.remove();
});

it('asks for confirmation before disconnecting, and keeps the focus on its buttons', async () => {
  const signOutProvider = vi.fn(async () => ({}));
  open(signedOut({ authenticated: true }), { signOutProvider });
  // Reads the text of the focused element. Each press replaces the button that was clicked, so
  // without explicit handling the focus would be lost.
  const focused = () => document.activeElement?.textContent;
  await press('Disconnect');
  expect(focused()).toBe('Keep');
  await press('Keep');
  expect(focused()).toBe('Disconnect');
  expect(signOutProvider).not.toHaveBeenCalled();
});
