/*
 * Runs the axe accessibility checks on one part of a page and fails on serious or critical
 * findings, listing each rule with the HTML concerned.
 */
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect } from './engine';

/** Waits until the window has faded in, because its contrast is too low before that. */
export async function expectAccessible(page: Page, part: string): Promise<void> {
  await page.locator(part).first().waitFor();
  await page.emulateMedia({ reducedMotion: 'reduce' });
  // Waits two frames, because the first callback runs before the changed styles are painted.
  await page.evaluate(
    () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
  );
  const { violations } = await new AxeBuilder({ page }).include(part).analyze();
  await page.emulateMedia({ reducedMotion: null });
  const seriousViolations = violations.filter(({ impact }) =>
    /serious|critical/.test(impact ?? ''),
  );
  expect(seriousViolations.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])).toEqual([]);
}
