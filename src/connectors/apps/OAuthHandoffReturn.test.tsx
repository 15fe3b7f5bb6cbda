/*
 * Mounts the component with a sign-in result in the address and checks what it does with it. Each
 * test sets the address before rendering, because the component reads it in an effect that runs
 * once on mount. The list in workspace.sent shows which requests reached the fake engine, and in
 * what order.
 */
import { cleanup, render } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { isPendingOAuth, markPendingOAuth } from '../setup/pendingOAuth';
import { fakeServers } from '../testing/fakeServers';
import { OAuthHandoffReturn } from './OAuthHandoffReturn';

// Loads this module before the tests, because on a busy machine that takes longer than the
// timeout of a test.
beforeAll(() => import('../setup/autoEnable'));
beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
});
afterEach(() => {
  cleanup();
  window.history.replaceState(null, '', '/');
});

/**
 * The parameter x and the hash do not belong to the sign-in, so they have to survive: the first
 * test expects /?x=1#there.
 */
const address = '/?oauth_done=1&server=notion&handoff=h&x=1#there';

it('returns to the apps with a clean address, and finishes the sign-in', async () => {
  markPendingOAuth('notion');
  window.history.replaceState({ kept: true }, '', address);
  const workspace = fakeServers({ servers: [{ id: 'notion', authState: 'signed-in' }] });
  const onReturn = vi.fn();
  const draw = (enabled: boolean) =>
    inWorkspace(<OAuthHandoffReturn enabled={enabled} onReturn={onReturn} />, workspace);
  const { rerender } = render(draw(false));
  expect(onReturn.mock.calls).toEqual([['notion']]);
  expect(window.location.href).toMatch(/\/\?x=1#there$/);
  expect(window.history.state).toEqual({ kept: true });

  // Nothing is sent yet, because the user is not signed in to the engine.
  expect(workspace.sent).toEqual([]);
  rerender(draw(true));
  // The code that finishes the sign-in is loaded with a dynamic import, so the test has to poll
  // for the result.
  await vi.waitFor(() => expect(isPendingOAuth('notion')).toBe(false));
  expect(workspace.sent).toEqual(['test notion', 'turn notion on']);
  expect(onReturn).toHaveBeenCalledOnce();
});

// Without markPendingOAuth no server is found for the address, so it stays as it is.
it('ignores the address of a sign-in that this page has not started', () => {
  window.history.replaceState(null, '', address);
  const onReturn = vi.fn();
  render(inWorkspace(<OAuthHandoffReturn enabled onReturn={onReturn} />, fakeServers()));
  expect(onReturn).not.toHaveBeenCalled();
  expect(window.location.href).toContain(address);
});
