/*
 * Drives the share sheet the way an owner would, by pressing tiers and buttons and reading the
 * visible text, while the sharing endpoints are replaced by spies. The cases cover the life of a
 * created link, the summary, keyboard control of the limits, the guest-facing name, refusals, and
 * the notes about codes and quota. Answers of the endpoints are set before the step that asks for
 * them, because the sheet sends the requests itself.
 */
import { act, fireEvent, screen, within } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { SharingApi } from '../../engine/endpoints/sharing';
import { EngineError } from '../../engine/errors';
import { type Invite, normalizeInvite } from '../../engine/records/invite';
import { normalizeSubscriptions } from '../../engine/records/subscription';
import type { Session } from '../../engine/records/types';
import { pending } from '../../shell/stores/testing/fakes';
import { ShareBotSheet } from './ShareBotSheet';
import { openSheet, prepareOwnerTests, press, show } from './testing/showOwnerScreens';

prepareOwnerTests();

it('discards an invite link when the settings change while it is created', async () => {
  // Holds the request open, so that a setting can change between the press on the button and the
  // answer.
  const answer = pending<Invite>();
  const create = vi.spyOn(SharingApi, 'createInvite').mockReturnValue(answer.promise);
  await openSheet();
  await press(/^Client/, 'radio');
  expect(screen.getByText(/^Live status is temporarily unavailable/)).toBeTruthy();
  await press('Create and copy link');
  await press('5', 'radio');
  // The answer arrives after the change. Resolving inside act lets React apply the resulting
  // updates before the checks below.
  await act(async () =>
    answer.resolve(normalizeInvite({ invite_url: 'https://t.example/i/1', code: 'TLV-1' })),
  );
  expect(screen.getByText(/^Settings changed while/)).toBeTruthy();
  expect(screen.queryByText('TLV-1')).toBeNull();

  // The same spy now answers at once, so the second attempt finishes without a change in between.
  create.mockResolvedValue(normalizeInvite({ invite_url: 'https://t.example/i/2', code: 'TLV-2' }));
  await press('Create and copy link');
  expect(screen.getByText('TLV-2')).toBeTruthy();
  // Exactly one call, with the second link, proves that the discarded first link did not reach the
  // clipboard.
  expect(navigator.clipboard.writeText).toHaveBeenCalledExactlyOnceWith('https://t.example/i/2');
  expect(window.getSelection()?.toString()).toBe('https://t.example/i/2');
  // A change after success also removes the link, since the link no longer matches the form.
  await press('20', 'radio');
  expect(screen.queryByText('TLV-2')).toBeNull();
});

it('summarizes next to the button what an invite link shares', async () => {
  const getSummary = () => screen.queryByText(/^With this link/)?.textContent;
  await openSheet();
  // Without a tier there is no summary: the query returns null, and the optional chaining turns
  // that into undefined.
  expect(getSummary()).toBeUndefined();
  await press(/^Family/, 'radio');
  expect(getSummary()).toBe(
    'With this link: all your chats with this bot · what the bot remembers and can do · work on your computer · 5M tokens per month · up to 5 people · no end date.',
  );
  await press(/^Public rental/, 'radio');
  expect(getSummary()).toMatch(/^With this link: none of your chats · 5M tokens per month · up to/);
});

it('lists the four access tiers, and hides the created link when a tier is chosen again', async () => {
  const answer = normalizeInvite({ invite_url: 'https://t.example/i/1', code: 'TLV-1' });
  vi.spyOn(SharingApi, 'createInvite').mockResolvedValue(answer);
  await openSheet();
  // Read before a tier is chosen, because getByRole fails on more than one match and the later
  // steps bring radio groups of their own.
  const tiers = within(screen.getByRole('radiogroup')).getAllByRole('radio');
  expect(tiers.map((tier) => tier.querySelector('strong')?.textContent)).toEqual([
    'Family',
    'Small office',
    'Client / Contractor',
    'Public rental',
  ]);
  await press(/^Client/, 'radio');
  expect(screen.getByText('Maker · Small (your subscription)')).toBeTruthy();
  expect(screen.getByText('5M tokens ≈ ~1000 messages')).toBeTruthy();
  await press('Create and copy link');
  expect(screen.getByText('TLV-1')).toBeTruthy();
  // The tier is already selected here, so this press checks that the link goes away even without a
  // switch to another tier.
  await press(/^Client/, 'radio');
  expect(screen.queryByText('TLV-1')).toBeNull();
});

it('changes the guest limit with the keyboard', async () => {
  await openSheet();
  await press(/^Client/, 'radio');
  const stopsOf = (name: string) =>
    within(screen.getByRole('radiogroup', { name }))
      .getAllByRole('radio')
      .map((radio) => radio.tabIndex);
  // The chosen 5M is second of four, so it alone can be reached with Tab and the others have -1.
  expect(stopsOf('Limit for the guest')).toEqual([-1, 0, -1, -1]);
  // In this group no radio is singled out, and all four stay reachable with Tab.
  expect(stopsOf('Access term')).toEqual([0, 0, 0, 0]);
  const chosen = screen.getByRole('radio', { name: '5M' });
  chosen.focus();
  // End jumps from the second option to the fourth, Custom, and selects it too.
  fireEvent.keyDown(chosen, { key: 'End' });
  expect(screen.getByRole('radio', { name: 'Custom' }).getAttribute('aria-checked')).toBe('true');
  // Focus has moved along with the selection, so the key goes to the active element. From the last
  // option, the right arrow wraps around to the first, 1M.
  fireEvent.keyDown(document.activeElement as Element, { key: 'ArrowRight' });
  expect(screen.getByRole('radio', { name: '1M' }).getAttribute('aria-checked')).toBe('true');
});

it('shows the name that the guest will read', async () => {
  const session = { kind: 'loopback', name: 'Ida' } as Session;
  await show(<ShareBotSheet request={{ view: 'share', botId: 'a' }} onClose={vi.fn()} />, {
    session,
  });
  await press(/^Client/, 'radio');
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Your name for the guest' });
  // The session's name, Ida, is not filled in; the owner has to type the name that guests will
  // see.
  expect(field.value).toBe('');
  fireEvent.change(field, { target: { value: 'Ben' } });
  expect(screen.getByText('The guest reads: “Invited by Ben”.')).toBeTruthy();
});

it('keeps the form after a failed request, and disables the button when rate limited', async () => {
  // The message is empty, so the text expected below must be derived from the status or the code.
  const refusal = new EngineError('', 429, 'ERR_RATE_LIMITED');
  vi.spyOn(SharingApi, 'createInvite').mockRejectedValue(refusal);
  await openSheet();
  await press(/^Family/, 'radio');
  await press('Create and copy link');
  expect(screen.getByText(/^Too many requests/)).toBeTruthy();
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Create and copy link' });
  expect(button.disabled).toBe(true);
  // The chosen tier survives the refusal, so the owner need not fill in the form again.
  expect(screen.getByRole('radio', { name: /^Family/ }).getAttribute('aria-checked')).toBe('true');
});

// Each row holds the words for the test title, the extra session fields and the number of notes
// expected. Without codesInLog the count is 0.
it.each([
  ['only in the log', { codesInLog: true }, 1],
  ['sent by mail', {}, 0],
])(
  'shows a note before sharing if guest codes are only in the log: %s',
  async (_place, codes, notes) => {
    const session = { kind: 'loopback', scopes: [], ...codes } as Session;
    await show(<ShareBotSheet request={{ view: 'share', botId: 'a' }} onClose={vi.fn()} />, {
      session,
    });
    // No tier has been pressed yet, so the note has to appear ahead of the first choice.
    expect(screen.queryAllByText(/^This Tolva sends no mail yet/)).toHaveLength(notes);
  },
);

it('does not offer to share a bot that is itself shared', async () => {
  await openSheet(true);
  expect(screen.getByText(/^This bot is lent to you/)).toBeTruthy();
  // Not even the tiers are offered for a bot on loan.
  expect(screen.queryByRole('radio')).toBeNull();
});

// The third value is the expected number of notes: 0 with 60 percent remaining, 1 when
// remaining_pct is absent. The slider is shown in both cases.
it.each([
  ['shows no note if the quota is known', { remaining_pct: 60 }, 0],
  ['shows that nothing is held back if the quota is unknown', {}, 1],
])('when sharing a subscription, %s', async (_, quota, notes) => {
  const items = [{ source: 'cloud', instance_id: 'maker', display_name: 'Maker', ...quota }];
  vi.mocked(SharingApi.sponsorSubscriptions).mockResolvedValue(normalizeSubscriptions({ items }));
  await openSheet();
  await press(/^Client/, 'radio');
  expect(screen.getByRole('slider', { name: 'Protect my subscription' })).toBeTruthy();
  expect(screen.queryAllByText(/so nothing is held back/)).toHaveLength(notes);
});
