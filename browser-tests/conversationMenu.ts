import type { Page } from '@playwright/test';

/** In the simple view this menu holds the controls that the advanced view shows in the header. */
export async function chooseInConversationMenu(page: Page, name: string | RegExp): Promise<void> {
  await page.getByRole('button', { name: 'Conversation menu' }).click();
  await page.getByRole('menuitem', { name }).click();
}
