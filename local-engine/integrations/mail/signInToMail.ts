/*
 * Checks that an address and its password work on both servers of a mailbox by really connecting
 * to them, first over IMAP and then over SMTP. The first failure ends the check and leaves as a
 * `MailError`, whose text depends on whether `isAuthError` blames the password or the connection.
 * `readMail.ts` words its own failures with the same test.
 */
import { getConnectionOptions, type MailSignIn, openImap } from './openImap';

/**
 * The message is a template: `{server}` stays in it as a placeholder, and `values` holds the text
 * for it, such as a host with its port.
 */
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
    // This connects and signs in without sending a message.
    await transport.verify();
  } finally {
    transport.close();
  }
}

interface SignInFailure {
  /** Of an IMAP server. */
  authenticationFailed?: boolean;
  serverResponseCode?: string;
  /** Of an SMTP server. */
  code?: string;
  responseCode?: number;
}

/** A server can also refuse a right password for a while, for example during an outage. */
const isTemporary = ({ serverResponseCode = '', responseCode = 500 }: SignInFailure): boolean =>
  /^(UNAVAILABLE|INUSE|LIMIT|SERVERBUG)$/i.test(serverResponseCode) || responseCode < 500;

/** Whether a mail server does not accept the address with this password. */
export function isAuthError(error: unknown): boolean {
  const failure = error as SignInFailure;
  const isRefused = failure.authenticationFailed === true || failure.code === 'EAUTH';
  // An `EAUTH` error with the code 535 counts as a refusal, but one with 454 does not, because
  // codes below 500 are temporary. Without a code, 500 is assumed.
  return isRefused && !isTemporary(failure);
}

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
