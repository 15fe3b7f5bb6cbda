/*
 * Checks that a blank bot name selects the generic invite text, and that a link and text with
 * special characters survive URL encoding.
 */
import { expect, it } from 'vitest';
import { inviteShareText, telegramShareUrl } from './inviteMessage';

it('builds the invite text and a correctly encoded Telegram share link', () => {
  expect(inviteShareText(' ', 'TLV-AB12-CD')).toBe('Join my bot on Tolva · Code: TLV-AB12-CD');
  const url = new URL(telegramShareUrl('https://a.example/i/x?a=1&b#c', 'Аня & Co'));
  expect([...url.searchParams.values()]).toEqual(['https://a.example/i/x?a=1&b#c', 'Аня & Co']);
});
