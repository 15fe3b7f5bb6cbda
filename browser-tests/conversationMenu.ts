import type { Page } from '@playwright/test';

/** In the simple view it holds what the header of the advanced one shows. */
export async function chooseInMenu(page: Page, name: string | RegExp): Promise<void> {
  await page.getByRole('button', { name: 'Conversation menu' }).click();
  await page.getByRole('menuitem', { name }).click();
}
