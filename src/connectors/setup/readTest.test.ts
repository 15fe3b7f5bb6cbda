/*
 * Checks the Russian plural of the tool count and the conditions for turning a service on.
 */
import { expect, it } from 'vitest';
import { toolCountText, toolsToEnable } from './readTest';

it.each([
  [1, '1 инструмент'],
  [3, '3 инструмента'],
  [11, '11 инструментов'],
  [21, '21 инструмент'],
  [111, '111 инструментов'],
  [0, '0 инструментов'],
])('uses the right Russian plural for %i tools', (count, text) => {
  expect(toolCountText(count)).toBe(text);
});

it('turns on only a service whose read check has found tools', () => {
  // Each entry misses one condition: no result at all, no tool count, an error despite `ok`, and
  // `ok` being false.
  const results = [
    undefined,
    { ok: true },
    { ok: true, toolsCount: 2, error: 'x' },
    { ok: false, toolsCount: 2 },
  ];
  for (const result of results) expect(toolsToEnable(result).enable).toBe(false);
  expect(toolsToEnable({ ok: true, toolsCount: 2 })).toEqual({ enable: true, tools: 2 });
});
