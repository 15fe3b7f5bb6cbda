/*
 * Tests how the step-up dialog turns the outcome of a passkey confirmation into its callbacks.
 * `show` renders the dialog in a fake workspace with the chosen kind of session and returns both
 * callbacks and a function that presses the confirm button. Each test first sets what the mocked
 * `confirmWithPasskey` answers, then confirms and checks whether the dialog passed a token on,
 * closed or showed an alert.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { Session } from '../../engine/records/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { PasskeyError496 } from './callPasskeyApi';
import { confirmWithPasskey } from './confirmWithPasskey';
import { PasskeyStepUpModal } from './PasskeyStepUpModal';

vi.mock('./confirmWithPasskey');
// Unmounting keeps an earlier dialog's button from being found by the document-wide query in
// `show`.
afterEach(cleanup);

function show(kind: 'session' | 'loopback' = 'session') {
  const [onVerified, onClose] = [vi.fn(), vi.fn()];
  const props = { action: 'access_all', actionDigest: 'd', onVerified, onClose } as const;
  const { state: engine } = fakeEngine({ session: { kind } as Session });
  render(inWorkspace(<PasskeyStepUpModal {...props} />, { engine }));
  const button = document.querySelector('[data-stepup-confirm]') as HTMLElement;
  // The async `act` lets settled promises and the state updates they cause finish before the
  // assertions.
  return { onVerified, onClose, confirm: () => act(async () => fireEvent.click(button)) };
}

it('passes the confirmation token on, then closes', async () => {
  vi.mocked(confirmWithPasskey).mockResolvedValue({ stepUpToken: 't' });
  const { onVerified, onClose, confirm } = show();
  await confirm();
  // The first argument is the engine client, which does not matter here.
  expect(vi.mocked(confirmWithPasskey).mock.lastCall?.slice(1)).toEqual(['access_all', 'd']);
  expect(onVerified).toHaveBeenCalledWith('t');
  expect(onClose).toHaveBeenCalledOnce();
});

// The same error code under an ordinary session keeps the dialog open, as the table below shows,
// so the loopback session makes the difference.
it('continues without a token at the engine’s computer if no passkey works there', async () => {
  vi.mocked(confirmWithPasskey).mockRejectedValue(new PasskeyError496('', 'no_passkeys'));
  const { onVerified, onClose, confirm } = show('loopback');
  await confirm();
  expect(onVerified).toHaveBeenCalledWith('');
  expect(onClose).toHaveBeenCalledOnce();
});

it.each([
  ['a cancelled confirmation', 'passkey_cancelled', 'Confirmation cancelled'],
  ['a missing passkey', 'no_passkeys', 'Open Tolva where you added it'],
  ['a server error', 'http_500', 'try again'],
])('after %s, stays open and does not confirm', async (_, code, text) => {
  vi.mocked(confirmWithPasskey).mockRejectedValue(new PasskeyError496('', code));
  const { onVerified, onClose, confirm } = show();
  await confirm();
  expect(screen.getByRole('alert').textContent).toContain(text);
  expect(onVerified).not.toHaveBeenCalled();
  expect(onClose).not.toHaveBeenCalled();
});

it('rejects a confirmation without a token, and cannot be closed while one is running', async () => {
  // The promise executor replaces this placeholder at once, which lets the test decide when the
  // confirmation ends.
  let answer = (_: { stepUpToken: null }) => {};
  vi.mocked(confirmWithPasskey).mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const { onVerified, onClose, confirm } = show();
  await confirm();
  // Browsers send `cancel` to a dialog when the user presses Escape.
  fireEvent(screen.getByRole('dialog'), new Event('cancel'));
  expect(onClose).not.toHaveBeenCalled();
  await act(async () => answer({ stepUpToken: null }));
  expect(screen.getByRole('alert')).toBeTruthy();
  expect(onVerified).not.toHaveBeenCalled();
  // The same event now closes the dialog, so the block lasted only as long as the confirmation.
  fireEvent(screen.getByRole('dialog'), new Event('cancel'));
  expect(onClose).toHaveBeenCalledOnce();
});
