import { getConnectionOptions, type MailSignIn, openImap } from './openImap';

export class MailError extends Error {
  constructor(
    message: string,
    readonly values: Record<string, string> = {},
  ) {
    super(message);
  }
}

async function checkImap(mailbox: MailSignIn): Promise<void> {
  const client = await openImap(mailbox);
  await client.logout();
}

async function checkSmtp({ smtp, address, password }: MailSignIn): Promise<void> {
  const { createTransport } = await import('nodemailer');
  const { requiresTls: requireTLS, ...options } = getConnectionOptions(smtp);
  const transport = createTransport({
    ...options,
    requireTLS,
    auth: { user: address, pass: password },
  });
  try {
    await transport.verify();
  } finally {
    transport.close();
  }
}

const isAuthError = (error: unknown): boolean => {
  const { authenticationFailed, code } = error as { authenticationFailed?: boolean; code?: string };
  return authenticationFailed === true || code === 'EAUTH';
};

export async function signInToMail(mailbox: MailSignIn): Promise<void> {
  for (const [check, { host, port }] of [
    [checkImap, mailbox.imap],
    [checkSmtp, mailbox.smtp],
  ] as const) {
    try {
      await check(mailbox);
    } catch (error) {
      const text = isAuthError(error)
        ? '{server} does not accept this address with this password.'
        : '{server} cannot be reached as a mail server.';
      throw new MailError(text, { server: `${host}:${port}` });
    }
  }
}
