/*
 * Drives the whole package section through stubbed server answers, from loading the catalogue to
 * the outcome of each request. The answers are consumed in order, so the sequence of clicks must
 * match the list of stubs.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { UpgradePackagesSection } from './UpgradePackagesSection';

// The stored source of a request would otherwise carry over into the next test.
beforeEach(() => sessionStorage.clear());
afterEach(() => {
  cleanup();
  vi.unstubAllEnvs();
});

const show = (element: React.ReactElement) => act(async () => render(inWorkspace(element)));
const press = (name: string, index = 0) =>
  act(async () => {
    const button = screen.getAllByRole('button', { name })[index];
    if (button) fireEvent.click(button);
  });
const type = (value: string) =>
  act(async () =>
    fireEvent.change(screen.getByLabelText('Email for our reply'), { target: { value } }),
  );

it('requests a package only with a valid email address, and shows the outcome', async () => {
  sessionStorage.setItem('tolva-566-upgrade-source', 'offline_banner');
  // The 404 answers the catalogue request, so the built-in packages are shown. The 429, the
  // successful answer and the 502 then go to the three waitlist requests.
  const sent = stubFetch(
    { status: 404 },
    { status: 429 },
    { body: { notified: true, delivery_status: 'sent' } },
    { status: 502 },
  );
  await show(<UpgradePackagesSection />);
  await press('Request access');
  await type('ada@example');
  await press('Send request');
  expect(screen.getByRole('alert').textContent).toBe('Check the email address.');
  // The single request is the one for the catalogue: the address without a dot in its domain was
  // stopped before sending.
  expect(sent).toHaveLength(1);
  // The spaces around the address are removed before sending, as the bodies below show.
  await type(' ada@example.test ');
  await press('Send request');
  expect(screen.getByText('A request was already sent recently')).toBeTruthy();
  await press('Retry');
  expect(screen.getByText(/^Request sent to the Tolva team/)).toBeTruthy();
  // The first card now shows its outcome instead of a button, so the first match belongs to the
  // second package. The address needn't be typed again because the cards share it.
  await press('Request access');
  await press('Send request');
  expect(screen.getByRole('alert').textContent).toContain("Couldn't send the request");
  // The 429 keeps the stored source, so the retry repeats offline_banner. The success clears it,
  // and the third request falls back to settings_plan.
  expect(sent.slice(1).map(({ body }) => body)).toEqual([
    { email: 'ada@example.test', planId: 'tolva_cloud_24_7', source: 'offline_banner' },
    { email: 'ada@example.test', planId: 'tolva_cloud_24_7', source: 'offline_banner' },
    { email: 'ada@example.test', planId: 'tolva_vantrel', source: 'settings_plan' },
  ]);
  expect(sent[1]?.headers.get('X-Tolva-CSRF')).toBe('1');
});

// An empty package list brings in the built-in packages, but the server's refusal of requests
// still holds for them.
it('shows no request button when the server takes no requests', async () => {
  stubFetch({ body: { packages: [], takesRequests: false } });
  await show(<UpgradePackagesSection />);
  expect(screen.getByText(/nobody takes requests/)).toBeTruthy();
  expect(screen.queryByRole('button')).toBeNull();
});
