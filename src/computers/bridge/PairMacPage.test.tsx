/*
 * Tests the pairing page with a stubbed fetch that plays two roles, the bridge on this computer
 * and the cloud. One group clicks the confirm button and checks the text for each outcome, the
 * other opens the page without a code.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { PairMacPage } from './PairMacPage';

// Unmounts the page, so that queries on the screen do not find elements of the previous case.
afterEach(cleanup);

/**
 * Status 0 stands for a failed connection: fetch rejects, since a Response cannot be created with
 * that status.
 */
const open = (userCode: string | null, status: number) => {
  vi.stubGlobal('fetch', async (path: string) => {
    // The probe of the local bridge uses an absolute http address, which tells it apart from the
    // cloud requests.
    if (path.startsWith('http:')) return new Response('{"owner":"tolva_app"}');
    if (status === 0) throw new TypeError('offline');
    return new Response('{}', { status });
  });
  return render(
    <I18nProvider>
      <PairMacPage userCode={userCode} />
    </I18nProvider>,
  );
};

it.each([
  [200, 'Done — computer paired'],
  [401, 'Sign in to Tolva Cloud and confirm'],
  [404, 'Code not found or expired. Press “Connect” in Tolva.app again.'],
  [500, "Couldn't confirm. Try again."],
  [0, "Couldn't confirm. Check your connection."],
])('shows the result of a confirmation that ended with %i', async (status, text) => {
  open('ABCD-1234', status);
  fireEvent.click(screen.getByRole('button', { name: 'Confirm pairing' }));
  expect(await screen.findByText(text)).toBeTruthy();
});

// The link has to carry the origin as its sole parameter, as there is no code to pass on.
it('shows no confirm button without a code, and reports a bridge on this computer', async () => {
  const { container } = open(null, 200);
  expect(await screen.findByText(/already running on this computer/)).toBeTruthy();
  expect(container.querySelector('[data-pm19f-confirm]')).toBeNull();
  const link = container.querySelector('[data-pm19f-open-app]')?.getAttribute('data-href');
  expect(link).toMatch(/^tolva:\/\/connect-bridge\?origin=[^&]+$/);
});
