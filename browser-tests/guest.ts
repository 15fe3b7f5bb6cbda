import { execFileSync } from 'node:child_process';
import type { Browser, Page } from '@playwright/test';
import { expect, type TestEngine } from './engine';

/** Whoever comes by this name signs in; the owner sits at the computer itself. */
export const GUEST_HOST = 'friend.localhost';

/** What the owner types at the computer; gives the code of the invitation. */
export function invite(engine: TestEngine, email: string): string {
  const said = execFileSync(process.execPath, ['dist/engine/main.js', 'invite', email], {
    env: { ...process.env, TOLVA_DATA: engine.data },
    encoding: 'utf8',
  });
  return /TOLVA-\S+/.exec(said)?.[0] ?? '';
}

/** Another person, in a browser of their own, who has not signed in yet. */
async function openSignedOut(browser: Browser, address: string): Promise<Page> {
  const page = await (await browser.newContext()).newPage();
  await page.goto(address.replace('127.0.0.1', GUEST_HOST));
  await expect(page.getByLabel('Pairing code')).toBeVisible();
  return page;
}

/** Signs in by e-mail. The page notices it when it is opened again. */
export async function signInByEmail(
  page: Page,
  engine: TestEngine,
  email = 'bea@example.org',
): Promise<void> {
  const post = async (path: string, data: object) => {
    const isTaken = await page.evaluate(
      async ([address, body]) => {
        const headers = { 'content-type': 'application/json' };
        return (await fetch(address, { method: 'POST', headers, body })).ok;
      },
      [path, JSON.stringify(data)] as const,
    );
    expect(isTaken, path).toBe(true);
  };
  await post('/api/auth/email/start', { email });
  const code = await engine.readMailedCode();
  await post('/api/auth/email/verify', { email, code, cookie: true });
}

/** Signs in as people do: by the page for whoever was invited or comes from the showcase. */
export async function typeEmailAndCode(
  page: Page,
  engine: TestEngine,
  email = 'bea@example.org',
): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Email').press('Enter');
  await expect(page.getByLabel('Sign-in code')).toBeFocused();
  await page.keyboard.type(await engine.readMailedCode());
  await page.keyboard.press('Enter');
}

export async function openAsGuest(
  browser: Browser,
  engine: TestEngine,
  email?: string,
): Promise<Page> {
  const page = await openSignedOut(browser, engine.url);
  await signInByEmail(page, engine, email);
  return page;
}
