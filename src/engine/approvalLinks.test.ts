/*
 * Checks how an action ID is extracted from plain text, from a link relative to a page, and from
 * an inbox item. The three levels differ in strictness: the text search ignores the origin,
 * whereas links must belong to the page's origin or use the app's own scheme.
 */
import { expect, it } from 'vitest';
import { c9IntentFromLink, c9IntentFromPath } from './approvalLinks';
import { c9IntentFromInboxItem } from './inboxApproval';
import type { InboxItem } from './records/workspaceTypes';

/**
 * Repeating the 16 hex digits gives the 32 that the pattern requires after the prefix.
 */
const id = `cmi_${'0123456789abcdef'.repeat(2)}`;
const page = 'https://tolva.example/chat?x=1';

// The ID must end at the end of the text or before one of & # / ?, so an extra digit gives null
// instead of a shortened ID. Upper-case IDs and a bare ID without a link form don't match either.
it.each([
  [`?c9=${id}`, id],
  [`?a=1&c9=${id}&b=2`, id],
  [`#c9=${id}`, id],
  [`/c9/approve/${id}/`, id],
  [`?c9=${id}0`, null],
  [`?c9=${id.toUpperCase()}`, null],
  [`?abc9=${id}`, null],
  [id, null],
])('finds the action ID in %s', (text, expected) => {
  expect(c9IntentFromPath(text)).toBe(expected);
});

// A link starting with // takes the scheme of the page but its own host, so its origin differs.
// The upper-case app link works because its prefix is rewritten in lower case before the
// case-sensitive search.
it.each([
  [`/?c9=${id}`, id],
  [`https://tolva.example/other?c9=${id}`, id],
  [`https://evil.example/?c9=${id}`, null],
  [`//evil.example/?c9=${id}`, null],
  [`http://tolva.example/?c9=${id}`, null],
  [`TOLVA://C9/${id}`, id],
  [`javascript:/?c9=${id}`, null],
  ['https://[', null],
  ['', null],
])('accepts the approval link %s only on its own site', (href, expected) => {
  expect(c9IntentFromLink(href, page)).toBe(expected);
});

const item = (text: string, message = '') =>
  ({ title: 'Mira', text, message: { text: message } }) as InboxItem;

it.each([
  [item(`Ready: [Confirm](/?c9=${id}).`), id],
  [item('Ready', `<tolva://c9/${id}>`), id],
  [item(`Go to https://evil.example/?c9=${id}`), null],
  [item(`https://evil.example/?c9=${id} or /c9/approve/${id}`), id],
  [item(`https://evil.example/a)/?c9=${id}`), null],
  [item('Nothing to decide'), null],
])('finds the approval link in an inbox item', (asking, expected) => {
  expect(c9IntentFromInboxItem(asking, page)).toBe(expected);
});

it('searches a hostile text of 500,000 characters without hanging', () => {
  const startedAt = performance.now();
  expect(c9IntentFromInboxItem(item('('.repeat(500_000)), page)).toBeNull();
  expect(performance.now() - startedAt).toBeLessThan(20_000);
});
