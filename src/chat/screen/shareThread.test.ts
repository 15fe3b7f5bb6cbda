/*
 * Checks that the bot and thread ids are escaped in the query string and that a missing selection
 * leaves the bare page address.
 */
import { expect, it } from 'vitest';
import { getThreadUrl } from './shareThread';

it('builds the link to a thread', () => {
  const page = { origin: 'https://tolva.example', pathname: '/app' };
  const selection = { botId: 'a b', threadId: 't&1' };
  expect(getThreadUrl(page, selection)).toBe('https://tolva.example/app?bot=a+b&thread=t%261');
  expect(getThreadUrl(page, null)).toBe('https://tolva.example/app');
});
