/*
 * Ranks 1000 tools by a query of over 40,000 words; the wanted name stands first, since only the
 * first 50 distinct words are looked for.
 */
import { expect, test } from 'vitest';
import { expectSinglePass } from '../../../src/engine/testSpeed';
import { rankTools } from './rankTools';

const tools = Array.from({ length: 1000 }, (_, index) => ({
  name: `tool_${index}`,
  description: 'Word '.repeat(800),
}));

test('a search with thousands of words takes no longer than one with a few', async () => {
  const words = Array.from({ length: 40_000 }, (_, index) => `w${index}`).join(' ');
  await expectSinglePass(() => expect(rankTools(tools, `tool_17 ${words}`)).toContain(tools[17]));
});
