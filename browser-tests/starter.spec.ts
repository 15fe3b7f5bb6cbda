/*
 * Follows one user through the free allowance of the Starter model, from the first message to the
 * daily limit. The limits are set through the control channel and the first bot is switched to the
 * Starter model before the page is opened. The test then sends four messages with ask, and signs
 * in by e-mail between the second and the third.
 */
import { expect, test } from './engine';
import { expectAccessible } from './expectAccessible';

test.use({ engineEnv: { TOLVA_PACE: 'fast' } });

test('counts down the free messages, and grants more after a sign-in by e-mail', async ({
  page,
  engine,
}) => {
  // Two messages are free, and an account raises this to five, hence the "+3" on the button. After
  // the fourth message one of the five would be left, so it is the daily limit of two that stops
  // the user, reached by the two messages sent after the sign-in.
  const limits = { anonLimit: 2, accountLimit: 5, dailyLimit: 2 };
  await engine.control({ do: 'starter', allowance: { limits } });
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  const modelSelection = { instanceId: 'tolva-starter', model: 'tolva-starter' };
  await engine.send('PATCH', `/api/bots/${bots[0]?.id}`, { modelSelection });

  await page.goto(engine.url);
  const field = page.locator('#tolva-composer');
  const ask = async (text: string) => {
    await field.fill(text);
    await field.press('Enter');
    // The new message must be visible first. Otherwise the check below could pass on the answer to
    // the message before.
    await expect(page.locator('.message--user').last()).toContainText(text);
    await expect(page.locator('.message').last()).toContainText("I'm only practising here");
  };
  const pill = page.locator('.starter-pill83');
  const plus = page.getByRole('button', { name: 'Add to message' });

  // The count is shown in this menu, which has to be closed again before the next message is
  // typed.
  await plus.click();
  await expect(pill).toHaveText('Starter: 2/2 left');
  await page.keyboard.press('Escape');
  await ask('one');
  await plus.click();
  await expect(pill).toHaveText('Starter: 1/2 left');
  await page.keyboard.press('Escape');
  await ask('two');

  const choice = page.getByRole('region', { name: 'Your 2 free messages are used' });
  await expect(choice).toBeVisible();
  // The text is typed while sending is blocked, and it must still be in the field after the
  // sign-in.
  await field.fill('three');
  await expect(page.getByRole('button', { name: 'Send message' })).toBeDisabled();
  await expectAccessible(page, '.starter-choice83');
  await choice.getByRole('button', { name: 'Sign in free (+3 messages)' }).click();
  await choice.getByLabel('Email').fill('anna@example.org');
  await choice.getByLabel('Email').press('Enter');
  // A wrong code must show an error and leave the form open for the right one.
  await choice.getByLabel('Code from email').fill('000000');
  await choice.getByRole('button', { name: 'Sign in', exact: true }).click();
  await expect(choice.getByRole('alert')).toContainText("That code didn't match");
  await choice.getByLabel('Code from email').fill(await engine.readEmailedCode());
  await choice.getByRole('button', { name: 'Sign in', exact: true }).click();
  await expect(page.getByText('Signed in: +3 Starter messages')).toBeVisible();
  await expect(choice).toHaveCount(0);

  await expect(field).toHaveValue('three');
  await ask('three');
  // The messages from before the sign-in must remain in the chat.
  await expect(page.getByText('one', { exact: true })).toBeAttached();
  await ask('four');
  await expect(
    page.getByRole('region', { name: 'Your Starter daily limit is used up' }),
  ).toContainText('2 new messages come after 00:00 UTC');
});
