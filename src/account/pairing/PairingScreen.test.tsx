// @vitest-environment jsdom
// @vitest-environment-options {"url": "https://tolva.example/"}
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { emitPageEvent } from '../../engine/pageEvents';
import { getPendingInvite } from '../../shell/device/pendingInvites';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { lastSignInMethod } from '../session/lastSignInMethod';
import { PairingScreen } from './PairingScreen';

// Unmounts by hand, so that no field or button of one test is found by the next. Spies and
// environment stubs are undone too; the last sign-in method is not, so a test that sets it must
// clear it.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

/**
 * Renders inside an awaited act, so that effects and answers from stubbed requests settle before
 * the first check. The same mock serves as onConnected and onRetry, so a call count covers both.
 */
const show = async (props: Partial<Parameters<typeof PairingScreen>[0]> = {}) => {
  const onConnected = vi.fn(async () => true);
  const given = { initialCode: null, unreachable: false, onConnected, onRetry: onConnected };
  await act(async () => render(inWorkspace(<PairingScreen {...given} {...props} />)));
  return onConnected;
};
/**
 * Finds buttons by their English labels, although the components pass Russian texts to t().
 */
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
const field = () => screen.getByLabelText<HTMLInputElement>('Pairing code');

// The origin in the expected link comes from the page address set at the top of the file. Nothing
// may be sent before the button is pressed, since loading the page must not use up the code.
it('on a phone, offers a pairing link to the app and uses its code only on request', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android');
  const sent = stubFetch({ body: {} });
  const onConnected = await show({ initialCode: 'ABCD-1234' });
  const link = 'tolva://pair?origin=https%3A%2F%2Ftolva.example#code=ABCD-1234';
  expect(screen.getByRole('link', { name: 'Open in Tolva' }).getAttribute('href')).toBe(link);
  expect(sent).toHaveLength(0);
  await press('Continue in browser');
  expect(sent.map(({ body }) => body)).toMatchObject([{ code: 'ABCD-1234', cookie: true }]);
  expect(onConnected).toHaveBeenCalledOnce();
});

// The blank submit must send nothing, which is why two requests are expected in total. The field
// keeps " abcd " as typed, while the request carries the trimmed "abcd".
it('keeps a rejected code, and sends the next try with a new attempt id', async () => {
  const refused = { status: 401, body: { code: 'pairing_code_wrong' } };
  const sent = stubFetch(refused, refused);
  await show();
  fireEvent.change(field(), { target: { value: '  ' } });
  fireEvent.submit(field());
  fireEvent.change(field(), { target: { value: ' abcd ' } });
  await press('Connect Tolva');
  expect(screen.getByRole('alert').textContent).toContain('Request a new code');
  expect(field().value).toBe(' abcd ');
  await press('Connect Tolva');
  const [first, second] = sent.map(({ body }) => body as { code: string; attemptId: string });
  expect([first?.code, second?.code, sent.length]).toEqual(['abcd', 'abcd', 2]);
  expect(first?.attemptId).not.toBe(second?.attemptId);
});

// The cloud has to be stubbed before rendering, because the screen decides about the choice on its
// first render. The first lookup waits for the lazily loaded screen; after going back, that screen
// is already there.
it('with a cloud, offers a choice first and opens the code field on request', async () => {
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
  await show();
  expect(await screen.findByText('Your Tolva is ready')).toBeTruthy();
  await act(async () => emitPageEvent('tolva:enter-pairing-code'));
  expect(field()).toBeTruthy();
  await press('Back');
  expect(screen.getByText('Your Tolva is ready')).toBeTruthy();
});

// The stubbed answers are used in order: one for the e-mail offer, then two for each code. A code
// is first refused as a pairing code and then tried as an invite. The second invite is accepted,
// and " tlv-ab12-cd " is stored trimmed and in upper case.
it('leads people with an invite to the e-mail sign-in', async () => {
  sessionStorage.clear();
  const onGuest = vi.fn();
  const refused = { status: 401, body: { code: 'pairing_code_wrong' } };
  const unknown = { status: 404, body: { code: 'ERR_INVITE_NOT_FOUND' } };
  stubFetch({ body: { isOffered: true } }, refused, unknown, refused, { body: { ok: true } });
  await show({ onGuest });
  await press('Sign in with email');
  expect(onGuest).toHaveBeenCalledOnce();
  // New users only have the code of their invite, so the field for pairing codes accepts it too.
  fireEvent.change(field(), { target: { value: 'TLV-AB12-XX' } });
  await press('Connect Tolva');
  expect(screen.getByRole('alert').textContent).toContain('Request a new code');
  fireEvent.change(field(), { target: { value: ' tlv-ab12-cd ' } });
  await press('Connect Tolva');
  expect(onGuest).toHaveBeenCalledTimes(2);
  expect(getPendingInvite()).toMatchObject({ kind: 'bot', token: 'TLV-AB12-CD' });
});

it.each([
  ['email', 'Sign in with email', true],
  ['qr', 'Sign in from phone (QR)', true],
  ['passkey', /^Sign in with Passkey/, false],
] as const)(
  'moves the last used sign-in method to the top, except for a passkey: %s',
  async (way, name, moves) => {
    stubFetch({ body: { isOffered: true } });
    const isFirst = () => {
      // Expecting no other match proves that the button was moved and not shown twice.
      const [button, ...others] = screen.getAllByRole('button', { name });
      expect(others).toEqual([]);
      // compareDocumentPosition returns a bit mask, so the bit is tested on its own. It is set
      // when the field comes after the button, meaning the button stands above it.
      const place = button?.compareDocumentPosition(field()) ?? 0;
      return (place & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
    };
    await show({ onGuest: vi.fn() });
    expect(isFirst()).toBe(false);
    // Without this, the second render would add a second screen, and the lookup would find two
    // buttons.
    cleanup();
    lastSignInMethod.set(way);
    await show({ onGuest: vi.fn() });
    expect(isFirst()).toBe(moves);
    lastSignInMethod.set(null);
  },
);

// Uses queryByRole because it returns null for a missing button, where getByRole would throw.
it('hides the e-mail sign-in if the engine does not offer it', async () => {
  stubFetch({ body: { isOffered: false } });
  await show({ onGuest: vi.fn() });
  expect(screen.queryByRole('button', { name: 'Sign in with email' })).toBeNull();
});
