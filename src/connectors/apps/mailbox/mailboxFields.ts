import type { EmailState } from '../../../engine/records/workspaceTypes';

export const SAMPLE_ADDRESS = 'anna@example.com';

const MAIL_ADDRESS_RE = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/;
const label = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?';
const MAIL_HOST_RE = new RegExp(`^${label}(?:\\.${label})+$`, 'i');

/** What is typed in the form. */
export interface MailboxFields {
  address: string;
  password: string;
  imapHost: string;
  imapPort: string;
  smtpHost: string;
  smtpPort: string;
  smtpSecurity: 'tls' | 'starttls';
}

export const emptyMailbox: MailboxFields = {
  address: '',
  password: '',
  imapHost: '',
  imapPort: '993',
  smtpHost: '',
  smtpPort: '465',
  smtpSecurity: 'tls',
};

export interface MailboxPayload {
  address: string;
  password: string;
  imapHost?: string;
  imapPort?: number;
  smtpHost?: string;
  smtpPort?: number;
  smtpSecurity?: MailboxFields['smtpSecurity'];
}

/** The error is a key of the catalogue. */
type Checked = { ok: true; payload: MailboxPayload } | { ok: false; error: string };

export function parseMailPort(text: string, usual: number): number | null {
  const port = text.trim() === '' ? usual : Number(text);
  return Number.isInteger(port) && port >= 1 && port <= 65_535 ? port : null;
}

interface Server {
  host: string;
  port: number;
}

/** Null when nothing is typed: the engine finds the server. */
function readServer(host: string, port: string, usual: number): Server | null | 'wrong' {
  const name = host.trim();
  if (name === '') return null;
  const number = parseMailPort(port, usual);
  return MAIL_HOST_RE.test(name) && number !== null ? { host: name, port: number } : 'wrong';
}

export function validateMailbox(fields: MailboxFields): Checked {
  const address = fields.address.trim();
  const { password } = fields;
  if (!MAIL_ADDRESS_RE.test(address)) {
    return { ok: false, error: 'Введите адрес почты целиком, например {value0}.' };
  }
  if (password === '') return { ok: false, error: 'Введите пароль приложения.' };
  const imap = readServer(fields.imapHost, fields.imapPort, 993);
  if (imap === 'wrong') return { ok: false, error: 'Проверьте IMAP-сервер и порт.' };
  const smtp = readServer(fields.smtpHost, fields.smtpPort, 465);
  if (smtp === 'wrong') return { ok: false, error: 'Проверьте SMTP-сервер и порт.' };
  const payload = {
    address,
    password,
    ...(imap && { imapHost: imap.host, imapPort: imap.port }),
    ...(smtp && { smtpHost: smtp.host, smtpPort: smtp.port, smtpSecurity: fields.smtpSecurity }),
  };
  return { ok: true, payload };
}

/** What the engine is asked for. It looks for a server itself whose name is left empty. */
export function mailAccountPayload(fields: MailboxFields): MailboxPayload {
  const { password, smtpSecurity } = fields;
  const [imapHost, smtpHost] = [fields.imapHost.trim(), fields.smtpHost.trim()];
  return {
    address: fields.address.trim(),
    password,
    ...(imapHost && { imapHost, imapPort: parseMailPort(fields.imapPort, 993) ?? 993 }),
    ...(smtpHost && {
      smtpHost,
      smtpPort: parseMailPort(fields.smtpPort, 465) ?? 465,
      smtpSecurity,
    }),
  };
}

const workingStates = ['connected', 'ready', 'ok'];

export const connectedMailboxes = (email: EmailState | null): string[] =>
  (email?.accounts ?? [])
    .filter(({ state, error }) => !error && workingStates.includes(state.toLowerCase()))
    .map(({ address }) => address);
