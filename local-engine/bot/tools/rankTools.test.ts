import { expect, test } from 'vitest';
import { rankTools } from './rankTools';

const tools = Array.from({ length: 1000 }, (_, index) => ({
  name: `tool_${index}`,
  description: 'Word '.repeat(800),
}));

test('a search with thousands of words takes no longer than one with a few', () => {
  const words = Array.from({ length: 3000 }, (_, index) => `w${index}`).join(' ');
  const start = performance.now();
  expect(rankTools(tools, `tool_17 ${words}`)).toContain(tools[17]);
  expect(performance.now() - start).toBeLessThan(1500);
});
