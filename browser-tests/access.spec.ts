/*
 * Takes one bot from narrow rights to full access and back again through the settings page. The
 * narrow rights are set through the engine's API, and readRights takes a snapshot of them before
 * the page opens. The same snapshot is compared twice: while the passkey dialog is still open, and
 * after the switch is turned off. Because the snapshots come from the API and not from the page, a
 * switch that merely looks right does not pass.
 */
import { addAuthenticator, registerPasskey } from './authenticator';
import { expect, type TestEngine, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

interface Rights {
  computer?: string | null;
  browser?: boolean;
  approvalMode?: string;
  mcpServers?: string[] | null;
}
interface BotSummary extends Rights {
  id: string;
  tasks: { threadId: string; approvalMode?: string }[];
}
interface VaultItem {
  name: string;
  bots: 'all' | string[];
}

/**
 * Reduces the first bot's rights, its threads and the vault to plain values that toEqual can
 * compare in one go. The order counts: secrets come before logins, and a list that returns in
 * another order fails.
 */
async function readRights(engine: TestEngine) {
  const { bots } = await engine.read<{ bots: [BotSummary] }>('/api/bots');
  const vault = await engine.read<{ secrets: VaultItem[]; logins: VaultItem[] }>('/api/vault');
  const { computer, browser, approvalMode, mcpServers, tasks } = bots[0];
  return {
    rights: { computer, browser, approvalMode, mcpServers },
    threads: tasks.map((thread) => [thread.threadId, thread.approvalMode]),
    vault: [...vault.secrets, ...vault.logins].map((item) => [item.name, item.bots]),
  };
}

test('full access needs a passkey, and turning it off restores the exact earlier permissions', async ({
  page,
  engine,
}) => {
  // Fails at once when the engine refuses a request; otherwise the test would go on from rights it
  // never set.
  const send = async (method: string, path: string, body: object) => {
    const headers = { 'content-type': 'application/json' };
    const init = { method, headers, body: JSON.stringify(body) };
    expect((await engine.fetch(path, init)).ok).toBe(true);
  };
  const { bots } = await engine.read<{ bots: [BotSummary, BotSummary] }>('/api/bots');
  const [bot, other] = bots;
  const path = `/api/bots/${bot.id}`;
  await send('PATCH', path, { computer: 'local', browser: false, mcpServers: ['notes'] });
  await send('PATCH', `${path}/tasks/${bot.tasks[0]?.threadId}`, { approvalMode: 'edits' });
  const secret = { value: 'sk' };
  // The vault entries cover three cases: this bot alone, all bots, and only the other bot.
  await send('POST', '/api/vault/secrets', { ...secret, name: 'Mine', bots: [bot.id] });
  await send('POST', '/api/vault/secrets', { ...secret, name: 'Shared', bots: 'all' });
  const login = { site: 'shop.test', username: 'ann', password: 'pass', bots: [other.id] };
  await send('POST', '/api/logins', login);
  const before = await readRights(engine);

  // Browsers don't create passkeys for IP addresses, so the page is opened as "localhost".
  await page.goto(engine.url.replace('127.0.0.1', 'localhost'));
  await addAuthenticator(page);
  await registerPasskey(page);
  await page.getByRole('button', { name: 'Open settings' }).click();
  await page.getByRole('button', { name: 'Permissions' }).click();
  const access = page.getByRole('switch', { name: 'Access All (Admin)' });
  await expectAccessible(page, '.bot-access');
  // The handler has to be in place before the click, since Playwright dismisses a dialog that has
  // no listener.
  page.once('dialog', (question) => question.accept());
  await access.click();
  const stepUp = page.getByRole('dialog', { name: 'Confirm with Passkey' });
  await expect(stepUp).toContainText('Confirm full access');
  await expectAccessible(page, '.passkey-stepup496-modal');
  // Accepting the browser's question is not enough: nothing may change until the passkey is
  // confirmed.
  expect(await readRights(engine)).toEqual(before);
  await stepUp.getByRole('button', { name: 'Confirm with Passkey' }).click();
  await expect(page.getByText('Full access enabled')).toBeVisible();
  await expect(access).toBeChecked();
  const wide = await readRights(engine);
  expect(wide.rights).toEqual({
    computer: null,
    browser: true,
    approvalMode: 'full',
    mcpServers: null,
  });
  // The login was for the other bot alone, so here full access adds this bot's id after the
  // existing one.
  expect(wide.vault).toContainEqual(['shop.test', [other.id, bot.id]]);

  await access.click();
  await expect(page.getByText('Previous selective permissions restored')).toBeVisible();
  await expect(access).not.toBeChecked();
  expect(await readRights(engine)).toEqual(before);
});
