// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { I18nProvider } from '../../i18n/I18nProvider';
import { clearPendingInvite, getPendingInvite } from '../../shell/device/pendingInvites';
import { CloudSignInCard } from './CloudSignInCard';

// Unmounts first and empties the storage second. Unmounting runs the effect of the card that
// clears its pending code, and the explicit clear removes whatever else a test left. Otherwise the
// next test could start with a filled address.
afterEach(() => {
  cleanup();
  sessionStorage.clear();
});

const started = { body: { challengeId: 'chal-1' } };
/**
 * Has no `inviteEntitled`, so the user is signed in but is still asked for an invite. The tests
 * that should finish directly add that field.
 */
const verified = { body: { authenticated: true } };
/**
 * The form reacts to `code` in the body. The status is 403 unless a test needs another one.
 */
const rejected = (code: string, status = 403) => ({ status, body: { code } });

/**
 * Renders the card without a saved invite. The returned mock resolves to true, as if the reloaded
 * session were signed in, and tests wait for its call to know that the flow has finished.
 */
function show(isInLog = false) {
  const onConnected = vi.fn(async () => true);
  render(
    <I18nProvider>
      <CloudSignInCard
        invite={null}
        isInLog={isInLog}
        onConnected={onConnected}
        onNoInvite={() => {}}
      />
    </I18nProvider>,
  );
  return onConnected;
}
/**
 * Waits for the field to appear, so a call without any further check also asserts that the form
 * has reached that step.
 */
const field = (name: string) => screen.findByRole<HTMLInputElement>('textbox', { name });
async function type(name: string, value: string) {
  fireEvent.change(await field(name), { target: { value } });
}
/**
 * The submit button is disabled during a request, and at the code step also until six digits are
 * entered. A click on a disabled button would do nothing, so this waits first.
 */
const press = async (name: string) => {
  const button = await screen.findByRole<HTMLButtonElement>('button', { name });
  await vi.waitFor(() => expect(button.disabled).toBe(false));
  fireEvent.click(button);
};
/**
 * Removes only the common path prefix. A query stays in the name, as in `invite?code=TLV-AB12-CD`.
 */
const names = (sent: { path: string }[]) =>
  sent.map(({ path }) => path.replace('/api/cloud-auth/', ''));

// The wording must fit at both steps: the property covers the text before the request, and
// `sentBy` in the reply belongs to the text after it.
it('does not mention an e-mail if the code is only shown to the owner', async () => {
  stubFetch({ body: { challengeId: 'chal-1', sentBy: 'log' } });
  show(true);
  expect(document.body.textContent).toContain('owner sees the 6-digit code on their screen');
  await type('Email', 'ada@example.org');
  await press('Continue');
  await field('Sign-in code');
  expect(document.body.textContent).toContain("is on the screen of this Tolva's owner");
  expect(document.body.textContent).not.toMatch(/we'll send|we sent|code from email/i);
});

it('asks for an invite code before the sign-in code, and accepts lower case', async () => {
  // The replies are used in order: the first start request is refused and opens the invite step,
  // the second one succeeds and opens the code step.
  const sent = stubFetch(rejected('invite_code_required'), started);
  show();
  await type('Email', 'ada@example.org');
  await press('Continue');
  await type('Invite code', 'tolva-ab12-cd34');
  expect((await field('Invite code')).value).toBe('TOLVA-AB12-CD34');
  await press('Activate and get the code');
  // Only digits are kept and then cut to six: `12 34-5x6789` becomes `123456789` and then
  // `123456`.
  await type('Code from email', '12 34-5x6789');
  expect((await field('Code from email')).value).toBe('123456');
  expect(sent[1]?.body).toMatchObject({ inviteCode: 'TOLVA-AB12-CD34' });
});

it('accepts the code of a lent bot as an invite, and keeps the bot for after the sign-in', async () => {
  const unknown = rejected('ERR_INVITE_NOT_FOUND', 404);
  // Four replies for four requests: the start is refused, the lookup of the mistyped code fails,
  // the lookup of the corrected code succeeds, and the second start sends the sign-in code.
  const sent = stubFetch(rejected('invite_code_required'), unknown, {}, started);
  show();
  await type('Email', 'ada@example.org');
  await press('Continue');
  await type('Invite code', 'tlv-ab12-xx');
  await press('Activate and get the code');
  expect((await screen.findByRole('alert')).textContent).toContain("didn't work");
  // A code that was not found must not be saved, or it would still be pending after the sign-in.
  expect(getPendingInvite()).toBeNull();
  await type('Invite code', ' tlv-ab12-cd ');
  await press('Activate and get the code');
  await field('Code from email');
  expect(names(sent).slice(2)).toEqual(['invite?code=TLV-AB12-CD', 'email/start']);
  // `toEqual` is deliberate: the bot code must not be sent as `inviteCode`, since it opens a bot
  // and does not admit to the cloud.
  expect(sent[3]?.body).toEqual({ email: 'ada@example.org' });
  expect(getPendingInvite()).toMatchObject({ kind: 'bot', token: 'TLV-AB12-CD' });
  clearPendingInvite();
});

it('asks for an invite after the sign-in code, without requesting a second code', async () => {
  // Both session replies lack `inviteEntitled`, so the first sign-in leads to the invite step and
  // the second one redeems the invite. The list of requests below has a single `email/start`,
  // which proves that no second code was requested.
  const sent = stubFetch(started, {}, verified, verified, {});
  const onConnected = show();
  await type('Email', 'ada@example.org');
  await press('Continue');
  await type('Code from email', '123456');
  await press('Sign in');
  await type('Invite code', 'TOLVA-AB12-CD34');
  await press('Sign in');
  await vi.waitFor(() => expect(onConnected).toHaveBeenCalledOnce());
  expect(names(sent)).toEqual([
    'email/start',
    'email/verify',
    'session',
    'session',
    'invite/redeem',
  ]);
});

it('does not verify the code again if only the following request failed', async () => {
  const away = { status: 503 };
  const admitted = { body: { authenticated: true, inviteEntitled: true } };
  // The empty reply is the successful verification. Both 503 replies come after it, so the failure
  // is in a later request. A second `email/verify` would spend a code that was already used.
  const sent = stubFetch(started, {}, away, away, admitted);
  const onConnected = show();
  await type('Email', 'ada@example.org');
  await press('Continue');
  await type('Code from email', '123456');
  await press('Sign in');
  expect((await screen.findByRole('alert')).textContent).toContain("Couldn't reach Tolva");
  await press('Sign in');
  await vi.waitFor(() => expect(onConnected).toHaveBeenCalledOnce());
  expect(names(sent).filter((name) => name === 'email/verify')).toHaveLength(1);
});

it('accepts the code after a page reload, and then clears the stored sign-in', async () => {
  const admitted = { body: { authenticated: true, inviteEntitled: true } };
  const sent = stubFetch(started, {}, admitted);
  show();
  await type('Email', 'ada@example.org');
  await press('Continue');
  await field('Code from email');
  // Keeps the session storage: a browser that unloads a page runs no cleanup.
  const left = { ...sessionStorage };
  cleanup();
  // Unmounting has just cleared the pending sign-in. Copying the saved entries back recreates what
  // a reloaded page would find.
  Object.assign(sessionStorage, left);
  const onConnected = show();
  await type('Code from email', '123456');
  await press('Sign in');
  await vi.waitFor(() => expect(onConnected).toHaveBeenCalledOnce());
  // The second card never requested a code, so it can only know this challenge and address from
  // the storage.
  expect(sent[1]?.body).toMatchObject({ challengeId: 'chal-1', email: 'ada@example.org' });
  // The card is still mounted here, so the storage was emptied by the completed sign-in and not by
  // the unmount effect.
  expect(sessionStorage).toHaveLength(0);
});

it('keeps the code after an error, and the e-mail address when going back to change it', async () => {
  stubFetch(started, rejected('invalid_otp_code', 401));
  show();
  await type('Email', 'ada@example.org');
  await press('Continue');
  await type('Code from email', '123456');
  await press('Sign in');
  expect((await screen.findByRole('alert')).textContent).toContain("didn't match");
  expect((await field('Code from email')).value).toBe('123456');
  // Going back remounts the form, which drops the error and the code. The address survives because
  // the parent component holds it.
  await press('Change email');
  expect((await field('Email')).value).toBe('ada@example.org');
  expect(screen.queryByRole('alert')).toBeNull();
});
