import { resolveMx, resolveSrv } from 'node:dns/promises';

export interface MailServer {
  host: string;
  port: number;
  /**
   * Whether the connection starts unencrypted and switches to TLS by STARTTLS before the sign-in.
   */
  startsPlain?: boolean;
  /** The resolved IP address of `host`, if it was checked. */
  address?: string;
}

export interface MailServers {
  imap: MailServer;
  smtp: MailServer;
}

/** The servers of large providers, recognised by the MX records of a domain. */
const providers: [receives: RegExp, imap: string, smtp: string, smtpPort?: number][] = [
  [/\.google(mail)?\.com$/, 'imap.gmail.com', 'smtp.gmail.com'],
  [/\.icloud\.com$/, 'imap.mail.me.com', 'smtp.mail.me.com', 587],
  [/\.messagingengine\.com$/, 'imap.fastmail.com', 'smtp.fastmail.com'],
  [/\.zoho\.eu$/, 'imappro.zoho.eu', 'smtppro.zoho.eu'],
  [/\.zoho\.com$/, 'imappro.zoho.com', 'smtppro.zoho.com'],
  [/\.yahoodns\.net$/, 'imap.mail.yahoo.com', 'smtp.mail.yahoo.com'],
  [/\.yandex\.(ru|net)$/, 'imap.yandex.ru', 'smtp.yandex.ru'],
  [/\.mail\.ru$/, 'imap.mail.ru', 'smtp.mail.ru'],
];

export interface DnsResolver {
  resolveMx(domain: string): Promise<{ exchange: string }[]>;
  resolveSrv(name: string): Promise<{ name: string; port: number }[]>;
}

/**
 * Finds the mail servers for an address. They receive the password, so a forged DNS response must
 * not lead to a foreign server: only known providers and hosts of the domain itself are accepted.
 */
export async function findMailServers(
  address: string,
  dns: DnsResolver = { resolveMx, resolveSrv },
): Promise<MailServers> {
  const domain = address.slice(address.lastIndexOf('@') + 1).toLowerCase();
  const mxRecords = await dns.resolveMx(domain).catch(() => []);
  for (const [mxHost, imap, smtp, smtpPort = 465] of providers) {
    if (mxRecords.some(({ exchange }) => mxHost.test(exchange.toLowerCase()))) {
      return { imap: { host: imap, port: 993 }, smtp: { host: smtp, port: smtpPort } };
    }
  }
  const findByService = async (service: string): Promise<MailServer | undefined> => {
    const found = await dns.resolveSrv(`_${service}._tcp.${domain}`).catch(() => []);
    const ownHost = found.find(({ name }) => `.${name.toLowerCase()}`.endsWith(`.${domain}`));
    return ownHost && { host: ownHost.name, port: ownHost.port };
  };
  const [imap, smtp] = await Promise.all([findByService('imaps'), findByService('submissions')]);
  return {
    imap: imap ?? { host: `imap.${domain}`, port: 993 },
    smtp: smtp ?? { host: `smtp.${domain}`, port: 465 },
  };
}
