import type { Locator, Page } from '@playwright/test';
import { expect } from './engine';

/**
 * Returns the preview of the bot's browser on the Computer tab, once it shows a picture. Before
 * that, a click on it opens the screen of a connected desktop instead of the browser.
 */
export async function findLivePreview(page: Page): Promise<Locator> {
  const preview = page.getByRole('button', { name: 'Open full screen' });
  await expect(preview.getByAltText("Bot's browser screen")).toBeVisible();
  return preview;
}
