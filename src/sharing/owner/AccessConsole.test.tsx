/*
 * These tests render the owner's access console against spies on SharingApi and check which texts
 * and buttons appear. The console asks for the dashboard, the leases and the access requests as
 * soon as it opens, so each test sets those three answers before it calls show. Replacing an
 * answer between two presses plays the part of changed data on the server. The fixtures rental and
 * accessRequest are joined by the grant id 'g', and tests spread them to override single fields.
 */
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { SharingApi } from '../../engine/endpoints/sharing';
import { EngineError } from '../../engine/errors';
import { normalizeAccessRequest } from '../../engine/records/accessRequest';
import { normalizeInvite } from '../../engine/records/invite';
import { normalizeListing } from '../../engine/records/listing';
import { pending } from '../../shell/stores/testing/fakes';
import { AccessConsole } from './AccessConsole';
import { openSheet, prepareOwnerTests, press, show } from './testing/showOwnerScreens';

prepareOwnerTests();

it('keeps the invite when publishing to Explore fails, and retries from the access console', async () => {
  const answer = normalizeInvite({ invite_url: 'https://t.example/i/1', code: 'TLV-1' });
  vi.spyOn(SharingApi, 'createInvite').mockResolvedValue(answer);
  // This rejection stays in force until the answer is replaced further down, so creating the link
  // succeeds while publishing fails.
  const publish = vi
    .spyOn(SharingApi, 'publishListing')
    .mockRejectedValue(new EngineError('', 503, 'HTTP_503'));
  await openSheet();
  await press(/^Public rental/, 'radio');
  await press('Advanced');
  await press('Publish to Explore', 'switch');
  // Sets the whole value with one change event, which is enough for a controlled field.
  const type = (name: RegExp, value: string) =>
    fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } });
  type(/^In one line/, 'Reads contracts');
  type(/^The task it solves/, 'Review');
  await press('Create and copy link');
  // The code is on screen although publishListing was rejected.
  expect(screen.getByText('TLV-1')).toBeTruthy();
  // With the sheet unmounted, the console has to learn of the failed publication from state kept
  // outside both components, because its props carry nothing about a listing.
  cleanup();

  vi.spyOn(SharingApi, 'dashboard').mockResolvedValue([]);
  vi.spyOn(SharingApi, 'leases').mockResolvedValue([]);
  vi.spyOn(SharingApi, 'accessRequests').mockResolvedValue([]);
  publish.mockResolvedValue(normalizeListing({ slug: 'mira' }));
  await show(<AccessConsole request={{ view: 'access' }} onClose={vi.fn()} />);
  // All three lists loaded without an error, so the console's own retry button is absent and this
  // one belongs to the publication note.
  await press('Retry');
  expect(screen.getByText('The bot is in Explore now.')).toBeTruthy();
  // The second call must carry the same arguments as the first. toEqual compares them deeply, so a
  // listing field lost on the way would fail here.
  expect(publish.mock.calls[1]).toEqual(publish.mock.calls[0]);
});

/**
 * There is no used_amount and no expires_at, so the console shows $0 spent and treats the access
 * as having no end date.
 */
const rental = {
  invite_id: 'i',
  trust_tier: 'client_scoped',
  cap_unit: 'usd',
  cap_amount: 10,
  snapshot: { name: 'Mira' },
  grants: [{ grant_id: 'g' }],
};
/**
 * The grant_id matches the grant in rental. This is how a request finds its invite and, through
 * it, the button that raises the budget.
 */
const accessRequest = {
  request_id: 'r',
  grant_id: 'g',
  listing_title: 'Mira',
  message: 'More, please',
};

it('loads the access console after a retry, and tops up the budget from a request', async () => {
  // The first load fails and later ones succeed, so the console opens with an error and a retry
  // button.
  const dashboard = vi
    .spyOn(SharingApi, 'dashboard')
    .mockRejectedValueOnce(new EngineError('', 503, 'HTTP_503'))
    .mockResolvedValue([normalizeInvite(rental)]);
  // The leases fail throughout. The console replaces that failure with an empty list, so the
  // invites must still appear after the retry.
  vi.spyOn(SharingApi, 'leases').mockRejectedValue(new Error('away'));
  vi.spyOn(SharingApi, 'accessRequests').mockResolvedValue([normalizeAccessRequest(accessRequest)]);
  const topUp = vi.spyOn(SharingApi, 'topUp').mockResolvedValue({});
  await show(<AccessConsole request={{ view: 'access', tab: 'requests' }} onClose={vi.fn()} />);
  expect(screen.queryByText('No new requests')).toBeNull();
  await press('Retry');
  expect(screen.getByText('«More, please»')).toBeTruthy();
  // An access without an end date cannot be extended.
  expect(screen.queryByRole('button', { name: /30-day/ })).toBeNull();
  // Pressed in a request, this button switches to the tab with the codes and opens the top-up
  // panel of invite 'i', which is why the budget can be read next.
  await press('+ Top up');
  expect(screen.getByText('spent $0 / $10')).toBeTruthy();
  // The reload after the top-up reads this answer: a cap of 10 plus 5 gives 15.
  dashboard.mockResolvedValue([normalizeInvite({ ...rental, cap_amount: 15 })]);
  await press('+$5');
  expect(topUp).toHaveBeenCalledWith('i', 5, expect.any(String));
  expect(screen.getByText('spent $0 / $15')).toBeTruthy();
  expect(screen.getByText('Budget topped up by $5')).toBeTruthy();
  // The panel closes once the top-up has succeeded.
  expect(screen.queryByText('Add to budget')).toBeNull();
});

const away = () => new EngineError('', 503, 'ERR_UPSTREAM_UNAVAILABLE');

it('counts a repeated top-up once if its answer was lost, and a new one again', async () => {
  // Only the first load succeeds, so the amounts of 15 and 20 below cannot come from the server.
  // They are changes made to the list on screen.
  vi.spyOn(SharingApi, 'dashboard')
    .mockResolvedValueOnce([normalizeInvite(rental)])
    .mockRejectedValue(away());
  vi.spyOn(SharingApi, 'leases').mockResolvedValue([]);
  vi.spyOn(SharingApi, 'accessRequests').mockResolvedValue([]);
  // The first call fails as if its answer had been lost, and the following ones succeed.
  const topUp = vi.spyOn(SharingApi, 'topUp').mockRejectedValueOnce(away()).mockResolvedValue({});
  await show(<AccessConsole request={{ view: 'access' }} onClose={vi.fn()} />);
  await press('+ Top up');
  await press('+$5');
  // A failed top-up leaves the shown budget as it was, and the panel stays open for the second
  // press.
  expect(screen.getByText('spent $0 / $10')).toBeTruthy();
  await press('+$5');
  // The new budget is shown although the list cannot be loaded.
  expect(screen.getByText('spent $0 / $15')).toBeTruthy();
  // The error of the first attempt is gone, and the failed reload after the second one is not
  // reported.
  expect(screen.queryByRole('alert')).toBeNull();
  await press('+ Top up');
  await press('+$5');
  expect(screen.getByText('spent $0 / $20')).toBeTruthy();
  // The third argument is the key of a top-up. Repeating a failed top-up reuses its key, while a
  // top-up begun after a success gets another one.
  const [lost, repeated, next] = topUp.mock.calls.map(([, , key]) => key);
  expect(repeated).toBe(lost);
  expect(next).not.toBe(lost);
});

it('removes an answered request although the list cannot be loaded, and protects the next one', async () => {
  // An end date is needed here, because the 30-day button is not offered for an access without
  // one.
  const row = { ...rental, expires_at: Date.now() };
  vi.spyOn(SharingApi, 'dashboard').mockResolvedValue([normalizeInvite(row)]);
  vi.spyOn(SharingApi, 'leases').mockResolvedValue([]);
  // The two requests differ in id and message but share the grant 'g', so both rows get the same
  // buttons.
  const requests = ['first', 'second'].map((request_id) =>
    normalizeAccessRequest({ ...accessRequest, request_id, message: request_id }),
  );
  // The reload after the approval fails, so the answered request can leave the screen only by
  // being removed from the local list.
  vi.spyOn(SharingApi, 'accessRequests').mockResolvedValueOnce(requests).mockRejectedValue(away());
  vi.spyOn(SharingApi, 'approve').mockResolvedValue({});
  await show(<AccessConsole request={{ view: 'access', tab: 'requests' }} onClose={vi.fn()} />);
  // Both rows have a button of this name, so the test takes the first one and clicks it directly.
  const [grant] = screen.getAllByRole('button', { name: /30-day/ });
  // The async act waits for the promises that the click starts, so the checks below see the list
  // after the answer.
  await act(async () => fireEvent.click(grant as HTMLElement));
  expect(screen.queryByText('«first»')).toBeNull();
  expect(screen.queryByRole('alert')).toBeNull();
  // A double click must not answer the request that has moved up.
  expect(screen.getByText('«second»').closest('[data-new]')?.getAttribute('data-new')).toBe('true');
});

it('shows the invite codes while the requests are still loading', async () => {
  vi.spyOn(SharingApi, 'dashboard').mockResolvedValue([normalizeInvite(rental)]);
  vi.spyOn(SharingApi, 'leases').mockResolvedValue([]);
  // This promise never settles, which keeps the requests unloaded while the codes are already
  // there.
  vi.spyOn(SharingApi, 'accessRequests').mockReturnValue(pending<never>().promise);
  await show(<AccessConsole request={{ view: 'access' }} onClose={vi.fn()} />);
  expect(screen.getByText('spent $0 / $10')).toBeTruthy();
  await press('Requests', 'tab');
  expect(screen.getByText('Loading…')).toBeTruthy();
});

it('raises a token limit in steps that fit its size', async () => {
  // The limit is used up: 10,000 of 10,000 tokens.
  const tokens = { ...rental, cap_unit: 'tokens', cap_amount: 10_000, used_amount: 10_000 };
  vi.spyOn(SharingApi, 'dashboard').mockResolvedValue([normalizeInvite(tokens)]);
  vi.spyOn(SharingApi, 'leases').mockResolvedValue([]);
  vi.spyOn(SharingApi, 'accessRequests').mockResolvedValue([]);
  const topUp = vi.spyOn(SharingApi, 'topUp').mockResolvedValue({});
  await show(<AccessConsole request={{ view: 'access' }} onClose={vi.fn()} />);
  // This label belongs to budgets in dollars. A token limit gets a button with another name.
  expect(screen.queryByRole('button', { name: '+ Top up' })).toBeNull();
  await press('Raise the limit');
  // For a limit of 10K the steps are half of it, all of it and twice it. The anchor at the end
  // rules out a fourth step.
  expect(screen.getByRole('group', { name: 'Add tokens' }).textContent).toMatch(/\+5K\+10K\+20K$/);
  await press('+10K');
  expect(topUp).toHaveBeenCalledWith('i', 10_000, expect.any(String));
  expect(screen.getByText('Limit raised by 10K tokens')).toBeTruthy();
});

it.each([
  ['Please send a new invite with a higher token limit for the bot', 'Raise the limit'],
  ['Please extend my access to the bot', 'Grant 30-day access'],
])('puts the requested action first among the answers: %s', async (message, first) => {
  // The end date and the token cap make both buttons appear in both cases, so the message alone
  // decides their order.
  const row = { ...rental, cap_unit: 'tokens', cap_amount: 5000, expires_at: Date.now() };
  vi.spyOn(SharingApi, 'dashboard').mockResolvedValue([normalizeInvite(row)]);
  vi.spyOn(SharingApi, 'leases').mockResolvedValue([]);
  const request = normalizeAccessRequest({ ...accessRequest, grant_id: 'g', message });
  vi.spyOn(SharingApi, 'accessRequests').mockResolvedValue([request]);
  await show(<AccessConsole request={{ view: 'access', tab: 'requests' }} onClose={vi.fn()} />);
  // Buttons come in document order, so the first one in the list is the first answer of the only
  // row.
  const [answer] = within(screen.getByRole('list')).getAllByRole('button');
  expect([answer?.textContent, answer?.className]).toEqual([
    first,
    expect.stringMatching('primary'),
  ]);
});

it('shows the usage of each guest, and updates it on refresh', async () => {
  const used = (amount: number) => ({
    grant_id: 'g',
    guest_email: 'bea@x.org',
    used_amount: amount,
  });
  // The cap is counted in tokens, so the usage of a guest is written in tokens too.
  const row = { ...rental, cap_unit: 'tokens', cap_amount: 5000 };
  const dashboard = vi
    .spyOn(SharingApi, 'dashboard')
    .mockResolvedValue([normalizeInvite({ ...row, grants: [used(0)] })]);
  vi.spyOn(SharingApi, 'leases').mockResolvedValue([]);
  vi.spyOn(SharingApi, 'accessRequests').mockResolvedValue([]);
  await show(<AccessConsole request={{ view: 'access' }} onClose={vi.fn()} />);
  expect(screen.getByText('b•••@x.org · 0 tokens')).toBeTruthy();
  // Nothing changes on screen until the refresh, which then turns 1200 into 1.2K.
  dashboard.mockResolvedValue([normalizeInvite({ ...row, grants: [used(1200)] })]);
  // The label starts with the time of the last load, so the pattern matches only its end.
  await press(/refresh$/);
  expect(screen.getByText('b•••@x.org · 1.2K tokens')).toBeTruthy();
});

it('shows the limit that a renewal grants, and marks a message sent with a button', async () => {
  // The message is one of the preset texts, stored in Russian. The console recognises it and shows
  // its translation.
  const request = {
    ...accessRequest,
    message: 'Пополните, пожалуйста, бюджет бота',
    renews: { cap_unit: 'tokens', cap_amount: 5_000_000 },
  };
  // No invite matches the request. The row still offers access in that case, and the note about
  // the renewed limit depends on that.
  vi.spyOn(SharingApi, 'dashboard').mockResolvedValue([]);
  vi.spyOn(SharingApi, 'leases').mockResolvedValue([]);
  vi.spyOn(SharingApi, 'accessRequests').mockResolvedValue([normalizeAccessRequest(request)]);
  await show(<AccessConsole request={{ view: 'access', tab: 'requests' }} onClose={vi.fn()} />);
  expect(screen.getByText(/starts over together with the access: 5M tokens/)).toBeTruthy();
  const who = screen.getByText(/sent with a button/);
  const message = screen.getByText("«Please top up the bot's budget»");
  // FOLLOWING means that the message comes after the line about the guest. toBe also rules out
  // that one element contains the other, which would set a further bit.
  expect(who.compareDocumentPosition(message)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
});
