import { execFileSync } from 'node:child_process';
import type { Page } from '@playwright/test';
import { findChromium, quietBrowser } from '../scripts/browser.mjs';
import { expectAccessible } from './axe';
import { expect, type TestEngine, test } from './engine';

const host = 'home.tolva.test';
test.use({
  engineEnv: { TOLVA_HOSTS: host, TOLVA_OPEN_SIGN_UP: '', TOLVA_PACE: 'fast' },
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: [...quietBrowser, `--host-resolver-rules=MAP ${host} 127.0.0.1`],
  },
});

const publicPage = (engine: TestEngine) => `http://${host}:${engine.port}`;
const composer = (page: Page) => page.locator('#tolva-composer');

/** What the owner types at the computer; gives the code of the invitation. */
function invite(engine: TestEngine, email: string): string {
  const said = execFileSync(process.execPath, ['dist/engine/main.js', 'invite', email], {
    env: { ...process.env, TOLVA_DATA: engine.data },
    encoding: 'utf8',
  });
  return /TOLVA-\S+/.exec(said)?.[0] ?? '';
}

/** Asks for a code and types it; `Enter` signs in. */
async function typeCode(page: Page, engine: TestEngine, email: string): Promise<void> {
  await sendAddress(page, email);
  const code = page.getByLabel('Code from email');
  await expect(code).toBeFocused();
  await code.fill(await engine.readMailedCode());
}

async function sendAddress(page: Page, email: string): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Email').press('Enter');
}

test('a second person comes in by e-mail over the public page, by keyboard alone', async ({
  page,
  engine,
}) => {
  await page.goto(publicPage(engine));
  await expectAccessible(page, '.landing574');
  await sendAddress(page, 'ada@example.org');
  await expect(page.getByRole('heading', { name: 'Invite code' })).toBeVisible();
  await expect(page.getByLabel('Invite code')).toBeFocused();

  await page.keyboard.type(invite(engine, 'somebody@example.org').toLowerCase());
  await page.keyboard.press('Enter');
  const code = page.getByLabel('Code from email');
  await expect(code).toBeFocused();
  // No mail server is set, and the page says where the code is instead.
  await expect(page.getByRole('status').filter({ hasText: "engine's log" })).toBeVisible();
  await expectAccessible(page, '.landing574');
  await page.keyboard.type(await engine.readMailedCode());
  await page.keyboard.press('Enter');
  await expect(composer(page)).toBeEnabled();
  await page.reload();
  await expect(composer(page)).toBeEnabled();
});

test('an invite to a bot waits for the sign-in, also in another tab', async ({ page, engine }) => {
  invite(engine, 'ada@example.org');
  await page.goto(`${publicPage(engine)}/i/SomeToken1`);
  const banner = page.getByText("You're invited to a bot in Tolva");
  await expect(banner).toBeVisible();
  await expect(page).toHaveURL(`${publicPage(engine)}/`);
  await page.reload();
  await expect(banner).toBeVisible();

  const next = await page.context().newPage();
  await page.close();
  await next.goto(publicPage(engine));
  await expect(next.getByText("You're invited to a bot in Tolva")).toBeVisible();
  await typeCode(next, engine, 'ada@example.org');
  await next.keyboard.press('Enter');
  await expect(composer(next)).toBeEnabled();
  const kept = await next.evaluate(() => localStorage.getItem('tolva_pending_invite_v1'));
  expect(kept).toContain('SomeToken1');
});

test('a workspace that is being prepared opens by itself, also after a failed look', async ({
  page,
  engine,
}) => {
  invite(engine, 'ada@example.org');
  await page.goto(publicPage(engine));
  await typeCode(page, engine, 'ada@example.org');
  const session = { do: 'answer', path: '/api/auth/session', times: 999 };
  const body = { kind: 'cloud_account', id: 'ada', tenantStatus: 'provisioning' };
  await engine.control({ ...session, status: 200, body });
  await page.keyboard.press('Enter');
  const cabinet = page.getByRole('heading', { name: 'Preparing your personal cloud Tolva' });
  await expect(cabinet).toBeVisible();
  await expectAccessible(page, '.cabinet576');

  await engine.control({ do: 'reset' });
  await engine.control({ ...session, status: 503 });
  await page.waitForResponse((answer) => answer.status() === 503);
  await page.waitForResponse((answer) => answer.status() === 503);
  await expect(cabinet).toBeVisible();
  await engine.control({ do: 'reset' });
  await expect(composer(page)).toBeEnabled();
});

test('a phone finds the way to the pairing page of an own computer', async ({ page, engine }) => {
  await page.goto(publicPage(engine));
  await page.getByRole('button', { name: 'Already have Tolva installed?' }).click();
  const address = page.getByLabel('Link or computer address');
  await expect(address).toBeFocused();
  await address.fill('http://192.168.1.5/pair');
  await address.press('Enter');
  await expect(page.getByRole('alert')).toBeVisible();
  await address.fill('https://my-mac.tailnet.ts.net/pair#code=ABCD-EFGH');
  await address.press('Enter');
  const opened = page.waitForRequest('https://my-mac.tailnet.ts.net/**');
  await page.getByRole('button', { name: 'Yes, go' }).click();
  expect((await opened).url()).toBe('https://my-mac.tailnet.ts.net/pair');
});
