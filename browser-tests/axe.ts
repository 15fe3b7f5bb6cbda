/*
 * Runs axe on one part of a page and fails on serious or critical violations, listing each rule
 * with the HTML it concerns.
 */
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { expect } from './engine';

/** Looks once a window has opened: what still fades in has no contrast yet. */
export async function expectAccessible(page: Page, part: string): Promise<void> {
  await page.locator(part).first().waitFor();
  await page.emulateMedia({ reducedMotion: 'reduce' });
  // Two frames give the page time to apply reduced motion before axe measures.
  await page.evaluate(
    () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
  );
  const { violations } = await new AxeBuilder({ page }).include(part).analyze();
  // Restored before the check, which may throw.
  await page.emulateMedia({ reducedMotion: null });
  const serious = violations.filter(({ impact }) => /serious|critical/.test(impact ?? ''));
  expect(serious.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])).toEqual([]);
}
