/*
 * Covers the upgrade feature from parsing to clicks: catalogue answers, request outcomes, the
 * package section and the offline banner. The component tests render inside a workspace, stub the
 * server or the environment, and share session storage with the code under test, which is why it
 * is cleared before each test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { parseUpgradeCatalog } from './catalogue';
import { OfflineUpgradeBanner } from './OfflineUpgradeBanner';
import { UpgradePackagesSection } from './UpgradePackagesSection';
import { waitlistOutcome } from './waitlist';

beforeEach(() => sessionStorage.clear());
afterEach(() => {
  cleanup();
  vi.unstubAllEnvs();
});

/**
 * Uses summary instead of body, so the cases below also cover the second name for the description.
 */
const offer = { id: 'team', title: 'Team', summary: { en: 'For many', ru: 'Для многих' } };

// The first two answers hold no valid package and give all three built-in ids, including the
// disabled one, since parsing doesn't filter by enabled. In the third, one incomplete entry
// doesn't spoil the valid one beside it.
it.each([
  [{ plans: [] }, ['tolva_cloud_24_7', 'tolva_vantrel', 'tolva_reserved_slot']],
  [
    { packages: [{ ...offer, id: 'X' }] },
    ['tolva_cloud_24_7', 'tolva_vantrel', 'tolva_reserved_slot'],
  ],
  [[offer, { ...offer, id: 'half', title: { en: 'Half' } }], ['team']],
])('reads the upgrade catalogue %j as the packages %j', (answer, ids) => {
  expect(parseUpgradeCatalog(answer).map(({ id }) => id)).toEqual(ids);
});

// The nested primaryAction is enough to make this an invitation. With no enabled field the package
// is on.
it('reads a package whose action is to redeem an invitation', () => {
  const cta = { primaryAction: 'invite_redeem' };
  expect(parseUpgradeCatalog([{ ...offer, cta }])[0]).toMatchObject({
    action: 'invite',
    enabled: true,
    body: { ru: 'Для многих' },
  });
});

// Two nulls mean the server said nothing about delivery, which counts as saved. As soon as one of
// them is known, anything short of a "sent" status with no denial is not_sent: [true, null] lacks
// the status and [false, 'sent'] is denied. A rate limit wins over both rules.
it.each([
  [true, null, 'not_sent'],
  [null, null, 'saved'],
  [true, 'sent', 'sent'],
  [false, 'sent', 'not_sent'],
  [null, 'rate_limited', 'rate_limited'],
])(
  'with notified = %s and delivery status %s, the outcome of a request is "%s"',
  (notified, deliveryStatus, outcome) => {
    expect(waitlistOutcome({ notified, deliveryStatus })).toBe(outcome);
  },
);

const show = (element: React.ReactElement) => act(async () => render(inWorkspace(element)));
/**
 * Picks a button by its position among those with the same name. If there is none at that index,
 * nothing is clicked, and the expectations after it have to notice.
 */
const press = (name: string, index = 0) =>
  act(async () => {
    const button = screen.getAllByRole('button', { name })[index];
    if (button) fireEvent.click(button);
  });
/**
 * A change event sets the whole value at once, so each call replaces the earlier address.
 */
const type = (value: string) =>
  act(async () =>
    fireEvent.change(screen.getByLabelText('Email for our reply'), { target: { value } }),
  );

it('requests a package only with a valid email address, and shows the outcome', async () => {
  sessionStorage.setItem('tolva-566-upgrade-source', 'offline_banner');
  // One answer for the catalogue comes first, then one for each of the three requests that pass
  // the address check. An extra or missing request would shift the answers.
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
  // Just the catalogue was fetched so far; the bad address caused no request.
  expect(sent).toHaveLength(1);
  await type(' ada@example.test ');
  await press('Send request');
  expect(screen.getByText('A request was already sent recently')).toBeTruthy();
  await press('Retry');
  expect(screen.getByText(/^Request sent to the Tolva team/)).toBeTruthy();
  // The card that succeeded has no button any more, so this opens the next package. Its form
  // already holds the shared address.
  await press('Request access');
  await press('Send request');
  expect(screen.getByRole('alert').textContent).toContain("Couldn't send the request");
  // The catalogue request is skipped by slice(1). The source changes to settings_plan only in the
  // third body, because the success before it cleared the stored one.
  expect(sent.slice(1).map(({ body }) => body)).toEqual([
    { email: 'ada@example.test', planId: 'tolva_cloud_24_7', source: 'offline_banner' },
    { email: 'ada@example.test', planId: 'tolva_cloud_24_7', source: 'offline_banner' },
    { email: 'ada@example.test', planId: 'tolva_vantrel', source: 'settings_plan' },
  ]);
  expect(sent[1]?.headers.get('X-Tolva-CSRF')).toBe('1');
});

// The packages themselves still appear, taken from the built-in list, so the missing buttons come
// from takesRequests and not from an empty page.
it('shows no request button when the server takes no requests', async () => {
  stubFetch({ body: { packages: [], takesRequests: false } });
  await show(<UpgradePackagesSection />);
  expect(screen.getByText(/nobody takes requests/)).toBeTruthy();
  expect(screen.queryByRole('button')).toBeNull();
});

it('offers the cloud while the engine is offline, until the banner is hidden', async () => {
  // No cloud host is set yet, so the banner stays away although show is true.
  await show(<OfflineUpgradeBanner show />);
  expect(screen.queryByRole('status')).toBeNull();
  cleanup();
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
  const opened = vi.fn();
  // With once, the listener removes itself after the first event and can't leak into other tests.
  window.addEventListener('tolva:open-settings', opened, { once: true });
  await show(<OfflineUpgradeBanner show />);
  await press('→ Tolva Cloud');
  expect(opened.mock.calls[0]?.[0].detail).toEqual({ tab: 'plan' });
  expect(sessionStorage.getItem('tolva-566-upgrade-source')).toBe('offline_banner');
  await press('Hide');
  // Unmounting drops the component's state, which leaves session storage as the reason for the
  // banner to stay hidden.
  cleanup();
  await show(<OfflineUpgradeBanner show />);
  expect(screen.queryByRole('status')).toBeNull();
});
