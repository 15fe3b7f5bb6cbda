import { appendFileSync } from 'node:fs';
import { decodeUrlPart } from '../../../src/engine/decodeUrlPart';
import { CODE_IS_HIDDEN, isFileOutput } from '../../base/fileOutput';
import { ApiError } from '../../base/http/apiError';
import { getConnectionOptions } from './openImap';

interface OutgoingMail {
  to: string;
  subject: string;
  text: string;
}

/** The SMTP server for the engine's own mails. */
export interface MailSender {
  host: string;
  port: number;
  startsPlain: boolean;
  user: string;
  password: string;
  from: string;
}

/**
 * Parses an address such as `smtps://name:password@mail.example.org`. Returns null if it is not a
 * valid mail server.
 */
export function parseMailSender(address: string, from = ''): MailSender | null {
  if (!URL.canParse(address)) return null;
  const { protocol, hostname, port, username, password } = new URL(address);
  if (!['smtp:', 'smtps:'].includes(protocol) || !hostname) return null;
  const startsPlain = protocol === 'smtp:';
  const user = decodeUrlPart(username);
  const sender = from || user;
  if (!sender.includes('@')) return null;
  return {
    host: hostname,
    port: Number(port) || (startsPlain ? 587 : 465),
    startsPlain,
    user,
    password: decodeUrlPart(password),
    from: sender,
  };
}

/**
 * Sends the engine's own mails. Without an SMTP server they are printed to the terminal or, in
 * tests, written to a file. They contain sign-in codes, so they must not go anywhere else.
 */
export class Mailer {
  constructor(
    private readonly server: MailSender | undefined,
    private readonly file?: string,
  ) {}

  get sendsMail(): boolean {
    return this.server !== undefined;
  }

  async send(message: OutgoingMail): Promise<void> {
    if (this.server) await this.sendBySmtp(this.server, message);
    else if (this.file) appendFileSync(this.file, `${JSON.stringify(message)}\n`, { mode: 0o600 });
    else {
      const content = isFileOutput(process.stdout)
        ? CODE_IS_HIDDEN
        : `${message.subject}\n  ${message.text}`;
      console.log(
        `Email to ${message.to} (not sent, because TOLVA_MAIL_SERVER is not set): ${content}`,
      );
    }
  }

  private async sendBySmtp({ user, password, from, ...server }: MailSender, message: OutgoingMail) {
    const { createTransport } = await import('nodemailer');
    const { requiresTls: requireTLS, ...options } = getConnectionOptions(server);
    const transport = createTransport({
      ...options,
      requireTLS,
      ...(user && { auth: { user, pass: password } }),
    });
    try {
      await transport.sendMail({ ...message, from });
    } catch (error) {
      console.error(`An email could not be sent through ${server.host}:`, error);
      throw new ApiError(502, 'mail_failed', 'The email with the code could not be sent.');
    } finally {
      transport.close();
    }
  }
}
