import { resolveMx, resolveSrv } from 'node:dns/promises';

export interface MailServer {
  host: string;
  port: number;
  /** The connection begins in the clear and changes over before anybody signs in. */
  startsPlain?: boolean;
  /** Where its host lies, if that was looked at. */
  address?: string;
}

export interface MailServers {
  imap: MailServer;
  smtp: MailServer;
}

/** The servers of widespread providers, by where they receive the letters of a domain. */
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

export interface NameService {
  resolveMx(domain: string): Promise<{ exchange: string }[]>;
  resolveSrv(name: string): Promise<{ name: string; port: number }[]>;
}

/** Where the servers of an address are. The password goes there, so a name service that lies must
 * not be able to lead it to a stranger: only known providers and the domain itself count. */
export async function findMailServers(
  address: string,
  names: NameService = { resolveMx, resolveSrv },
): Promise<MailServers> {
  const domain = address.slice(address.lastIndexOf('@') + 1).toLowerCase();
  const receivers = await names.resolveMx(domain).catch(() => []);
  for (const [receives, imap, smtp, smtpPort = 465] of providers) {
    if (receivers.some(({ exchange }) => receives.test(exchange.toLowerCase()))) {
      return { imap: { host: imap, port: 993 }, smtp: { host: smtp, port: smtpPort } };
    }
  }
  const ask = async (service: string): Promise<MailServer | undefined> => {
    const found = await names.resolveSrv(`_${service}._tcp.${domain}`).catch(() => []);
    const own = found.find(({ name }) => `.${name.toLowerCase()}`.endsWith(`.${domain}`));
    return own && { host: own.name, port: own.port };
  };
  const [imap, smtp] = await Promise.all([ask('imaps'), ask('submissions')]);
  return {
    imap: imap ?? { host: `imap.${domain}`, port: 993 },
    smtp: smtp ?? { host: `smtp.${domain}`, port: 465 },
  };
}
