import type { Page } from '@playwright/test';
import { rolldown } from 'rolldown';

/** A device that says yes to every question of the browser. */
export async function addAuthenticator(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('WebAuthn.enable');
  await session.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  });
}

export async function registerPasskey(page: Page): Promise<void> {
  const bundle = await rolldown({ input: 'src/account/passkeys/registerPasskey.ts' });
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
