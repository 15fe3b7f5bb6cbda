import { execFileSync } from 'node:child_process';
import type { Browser, Page } from '@playwright/test';
import { expect, type TestEngine } from './engine';

/**
 * Requests to this host name require a sign-in. The owner uses the engine's own computer without
 * one.
 */
export const GUEST_HOST = 'friend.localhost';

/** Runs the `invite` command of the engine. Returns the code of the invitation. */
export function createInvite(engine: TestEngine, email: string): string {
  const output = execFileSync(process.execPath, ['dist/engine/main.js', 'invite', email], {
    env: { ...process.env, TOLVA_DATA: engine.data },
    encoding: 'utf8',
  });
  return /TOLVA-\S+/.exec(output)?.[0] ?? '';
}

/** Opens a separate browser context in which no user is signed in. */
async function openSignedOut(browser: Browser, address: string): Promise<Page> {
  const page = await (await browser.newContext()).newPage();
  await page.goto(address.replace('127.0.0.1', GUEST_HOST));
  await expect(page.getByLabel('Pairing code')).toBeVisible();
  return page;
}

/** Signs in by e-mail through the API. The page must be reloaded to use the new session. */
export async function signInByEmail(
  page: Page,
  engine: TestEngine,
  email = 'bea@example.org',
): Promise<void> {
  const post = async (path: string, data: object) => {
    const isSignedIn = await page.evaluate(
      async ([address, body]) => {
        const headers = { 'content-type': 'application/json' };
        return (await fetch(address, { method: 'POST', headers, body })).ok;
      },
      [path, JSON.stringify(data)] as const,
    );
    expect(isSignedIn, path).toBe(true);
  };
  await post('/api/auth/email/start', { email });
  const code = await engine.readEmailedCode();
  await post('/api/auth/email/verify', { email, code, cookie: true });
}

/** Signs in through the page for invited users and visitors of the showcase. */
export async function typeEmailAndCode(
  page: Page,
  engine: TestEngine,
  email = 'bea@example.org',
): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Email').press('Enter');
  await expect(page.getByLabel('Sign-in code')).toBeFocused();
  await page.keyboard.type(await engine.readEmailedCode());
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
