import { type MailSignIn, openImap, wayTo } from './openImap';

/** Why a mailbox cannot be used, in a sentence for its owner. */
export class MailFailure extends Error {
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
  const { isProtected: requireTLS, ...way } = wayTo(smtp);
  const transport = createTransport({
    ...way,
    requireTLS,
    auth: { user: address, pass: password },
  });
  try {
    await transport.verify();
  } finally {
    transport.close();
  }
}

const isRefusal = (error: unknown): boolean => {
  const { authenticationFailed, code } = error as { authenticationFailed?: boolean; code?: string };
  return authenticationFailed === true || code === 'EAUTH';
};

/** Signs in to both servers of a mailbox, as a check that it can be read and written from. */
export async function signInToMail(mailbox: MailSignIn): Promise<void> {
  for (const [check, { host, port }] of [
    [checkImap, mailbox.imap],
    [checkSmtp, mailbox.smtp],
  ] as const) {
    try {
      await check(mailbox);
    } catch (error) {
      const text = isRefusal(error)
        ? '{server} does not accept this address with this password.'
        : '{server} cannot be reached as a mail server.';
      throw new MailFailure(text, { server: `${host}:${port}` });
    }
  }
}
