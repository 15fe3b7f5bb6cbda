import { appendFileSync } from 'node:fs';
import { decodePart } from '../../../src/engine/decodePart';
import { Refusal } from '../../base/http/refusal';
import { wayTo } from './openImap';

interface Letter {
  to: string;
  subject: string;
  text: string;
}

/** The server through which the engine itself sends letters. */
export interface MailSender {
  host: string;
  port: number;
  startsPlain: boolean;
  user: string;
  password: string;
  from: string;
}

/** Reads `smtps://name:password@mail.example.org`; null for what names no mail server. */
export function parseMailSender(address: string, from = ''): MailSender | null {
  if (!URL.canParse(address)) return null;
  const { protocol, hostname, port, username, password } = new URL(address);
  if (!['smtp:', 'smtps:'].includes(protocol) || !hostname) return null;
  const startsPlain = protocol === 'smtp:';
  const user = decodePart(username);
  const sender = from || user;
  if (!sender.includes('@')) return null;
  return {
    host: hostname,
    port: Number(port) || (startsPlain ? 587 : 465),
    startsPlain,
    user,
    password: decodePart(password),
    from: sender,
  };
}

/** Sends the engine's own letters. Without a mail server they go to the terminal that runs the
 * engine, or in tests into a file, and nowhere else: they hold codes. */
export class Postbox {
  constructor(
    private readonly server: MailSender | undefined,
    private readonly file?: string,
  ) {}

  get sendsMail(): boolean {
    return this.server !== undefined;
  }

  async send(letter: Letter): Promise<void> {
    if (this.server) await this.mail(this.server, letter);
    else if (this.file) appendFileSync(this.file, `${JSON.stringify(letter)}\n`, { mode: 0o600 });
    else console.log(`Letter to ${letter.to}: ${letter.subject}\n  ${letter.text}`);
  }

  private async mail({ user, password, from, ...server }: MailSender, letter: Letter) {
    const { createTransport } = await import('nodemailer');
    const { isProtected: requireTLS, ...way } = wayTo(server);
    const transport = createTransport({
      ...way,
      requireTLS,
      ...(user && { auth: { user, pass: password } }),
    });
    try {
      await transport.sendMail({ ...letter, from });
    } catch (error) {
      console.error(`The mail server ${server.host} did not take a letter:`, error);
      throw new Refusal(502, 'mail_failed', 'The letter with the code could not be sent.');
    } finally {
      transport.close();
    }
  }
}
