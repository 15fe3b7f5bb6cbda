import type { Page } from '@playwright/test';

/** Keeps requests to an address waiting until the returned function is called. */
export async function holdBack(
  page: Page,
  address: string | ((url: URL) => boolean),
): Promise<() => void> {
  let letGo = () => {};
  const isOver = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route(address, async (route) => {
    await isOver;
    await route.continue();
  });
  return letGo;
}
