/*
 * Posts four large bodies from a page in a real engine's browser, then adds up the body text that
 * Playwright still holds for that page. The engine and the test site are started once, side by
 * side, and closed at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { TestSite } from './testSite';

let tolva: TestEngine;
let site: TestSite;
beforeAll(async () => {
  [tolva, site] = await Promise.all([TestEngine.start(), TestSite.open({})]);
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
});
afterAll(async () => {
  await tolva.remove();
  site.close();
});

test('what a page sends does not add up in the memory of the engine', async () => {
  const { id } = await tolva.mainBot();
  const browser = tolva.engine.browsers.getOrCreate(workspaceOf(tolva.engine, 'local'), id);
  const { page } = (await browser.open()).active;
  await page.goto(site.urlOf('/'));
  for (const text of ['1', '2', '3', '4']) {
    await page.evaluate(
      (letter) => fetch('/', { method: 'POST', body: letter.repeat(1_000_000) }),
      text,
    );
  }
  // Playwright lists what it still knows.
  const bodies = (await page.requests()).map((request) => request.postData()?.length ?? 0);
  // Four million characters were sent, so at most one body's worth may remain. Requests without a
  // body count as 0.
  expect(bodies.reduce((sum, length) => sum + length, 0)).toBeLessThanOrEqual(1_000_000);
});
