/*
 * Connects a mailbox through the form to a local test mail server, first with a wrong password and
 * then with the right one. The form keeps its other fields after the refusal, so only the password
 * is typed again.
 */
import { TestMailServer } from '../local-engine/integrations/mail/testMailServer';
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

test('connects a mailbox only after its mail servers accept the password', async ({
  page,
  engine,
}) => {
  const mail = new TestMailServer('open sesame');
  await mail.start();
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Apps' }).click();
  const row = page.locator('[data-r18-app="other-email"]');
  await row.getByRole('button', { name: /^Connect/ }).click();
  await row.getByRole('textbox', { name: 'Email' }).fill('anna@example.org');
  await row.getByLabel('App password').fill('guessed');
  await row.getByText('Advanced').click();
  // The test server has its own port for each protocol, so host and port are filled in twice, once
  // for IMAP and once for SMTP.
  for (const kind of ['IMAP', 'SMTP'] as const) {
    await row.getByLabel(`${kind} host`).fill('127.0.0.1');
    const port = mail.ports[kind === 'IMAP' ? 'imap' : 'smtp'];
    await row.getByLabel(`Port ${kind}`).fill(String(port));
  }
  const connect = row.getByRole('button', { name: 'Connect', exact: true });
  await connect.click();
  await expect(row.getByRole('alert')).toContainText('Check the app password');

  await expectAccessible(page, '[data-testid="connect-apps-r18"]');
  await row.getByLabel('App password').fill('open sesame');
  await connect.click();
  await expect(page.getByText('anna@example.org is connected.')).toBeVisible();
  await expect(row).toHaveAttribute('data-r18-app-status', 'connected');
  // Reloading discards what the page held in memory, so the address can appear afterwards only if
  // the connection was stored.
  await page.reload();
  await page.getByRole('button', { name: 'Apps' }).click();
  await expect(row).toContainText('anna@example.org');
  mail.stop();
});
