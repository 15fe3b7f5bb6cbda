/*
 * Gives browser tests passkeys without a person or a device, by way of the DevTools protocol,
 * which ties addAuthenticator to Chromium. Set up the authenticator before a page asks for a
 * passkey; registerPasskey then runs the app's own registration code inside the open page.
 */
import type { Page } from '@playwright/test';
import { rolldown } from 'rolldown';

/**
 * Adds a virtual authenticator that confirms every request. Returns a function that deletes its
 * passkeys, as if the user had another device.
 */
export async function addAuthenticator(page: Page): Promise<() => Promise<void>> {
  const session = await page.context().newCDPSession(page);
  await session.send('WebAuthn.enable');
  const { authenticatorId } = await session.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  });
  return async () => {
    // Only the passkeys go. The authenticator stays and can take new ones.
    await session.send('WebAuthn.clearCredentials', { authenticatorId });
  };
}

/** Simulates Safari, which opens only one passkey prompt for each click. */
export const allowOnePasskeyPromptPerClick = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    // Runs before the scripts of each document that loads later, so call this before opening the
    // page.
    const { credentials } = navigator;
    let isPressed = false;
    // Listening in the capture phase notes the click before a button's own handler asks for a
    // passkey.
    window.addEventListener('click', () => (isPressed = true), true);
    const oncePerClick =
      <Options>(open: (options: Options) => Promise<Credential | null>) =>
      async (options: Options) => {
        if (!isPressed) throw new DOMException('No press', 'NotAllowedError');
        // Used up before the prompt opens, so a second request from the same click fails even
        // while the first is pending.
        isPressed = false;
        // The method was taken off its object and needs it back as this.
        return open.call(credentials, options);
      };
    credentials.get = oncePerClick(credentials.get);
    credentials.create = oncePerClick(credentials.create);
  });

export async function registerPasskey(page: Page): Promise<void> {
  const bundle = await rolldown({ input: 'src/account/passkeys/registerPasskey.ts' });
  // The iife format with this name puts the module's exports into a variable called passkeys,
  // which the script below calls.
  const { output } = await bundle.generate({ format: 'iife', name: 'passkeys' });
  await page.evaluate(`(async () => {
    ${output[0].code}
    const send590 = async (path, init) => {
      const answer = await fetch(path, init);
      return { ok: answer.ok, status: answer.status, body: await answer.json() };
    };
    await passkeys.registerPasskey({ send590 }, 'Laptop', { rpId: 'localhost' });
  })()`);
}
