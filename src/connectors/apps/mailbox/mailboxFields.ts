/*
 * Holds the rules for the mailbox forms: their field values, the checks and the request body.
 * validateMailbox reports the first problem or returns a payload, while buildMailAccountPayload
 * builds one without reporting problems. Both share parseMailPort and leave out servers without a
 * host. connectedMailboxes works in the other direction and picks the usable accounts from the
 * engine's state.
 */
import type { EmailState } from '../../../engine/records/workspaceTypes';

export const SAMPLE_ADDRESS = 'anna@example.com';

/**
 * Expects a trimmed address with one @ and at least two characters after the last dot, so
 * 'anna@example' fails.
 */
const MAIL_ADDRESS_RE = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/;
/**
 * One part of a host name: 1 to 63 letters, digits or hyphens, with no hyphen at either end.
 */
const hostLabelPattern = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?';
/**
 * The + requires at least one dot, so 'localhost' is rejected.
 */
const MAIL_HOST_RE = new RegExp(`^${hostLabelPattern}(?:\\.${hostLabelPattern})+$`, 'i');

/**
 * Ports are strings here because they hold what was typed, which may be empty or not a number.
 */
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

/** `error` is a translation key. */
type ValidationResult = { ok: true; payload: MailboxPayload } | { ok: false; error: string };

/**
 * Blank text means the default port. Otherwise the result is null unless the text is a whole
 * number in range: '587' gives 587, while 'x', '4.5', '0' and '65536' give null.
 */
export function parseMailPort(text: string, defaultPort: number): number | null {
  const port = text.trim() === '' ? defaultPort : Number(text);
  return Number.isInteger(port) && port >= 1 && port <= 65_535 ? port : null;
}

interface MailServer {
  host: string;
  port: number;
}

/** Returns null for an empty field. The engine then finds the server itself. */
function parseServer(host: string, port: string, defaultPort: number): MailServer | null | 'wrong' {
  const name = host.trim();
  // Returns before the port is parsed, so a leftover port without a host is no error.
  if (name === '') return null;
  const number = parseMailPort(port, defaultPort);
  return MAIL_HOST_RE.test(name) && number !== null ? { host: name, port: number } : 'wrong';
}

export function validateMailbox(fields: MailboxFields): ValidationResult {
  const address = fields.address.trim();
  const { password } = fields;
  // The order of the checks is the order of the fields in the form, so the user sees the topmost
  // problem first.
  if (!MAIL_ADDRESS_RE.test(address)) {
    return { ok: false, error: 'Введите адрес почты целиком, например {value0}.' };
  }
  if (password === '') return { ok: false, error: 'Введите пароль приложения.' };
  const imap = parseServer(fields.imapHost, fields.imapPort, 993);
  if (imap === 'wrong') return { ok: false, error: 'Проверьте IMAP-сервер и порт.' };
  const smtp = parseServer(fields.smtpHost, fields.smtpPort, 465);
  if (smtp === 'wrong') return { ok: false, error: 'Проверьте SMTP-сервер и порт.' };
  // Spreading null adds nothing, so a server that is not set has no keys here.
  const payload = {
    address,
    password,
    ...(imap && { imapHost: imap.host, imapPort: imap.port }),
    ...(smtp && { smtpHost: smtp.host, smtpPort: smtp.port, smtpSecurity: fields.smtpSecurity }),
  };
  return { ok: true, payload };
}

/** Builds the request body. The engine finds the servers that are not set. */
export function buildMailAccountPayload(fields: MailboxFields): MailboxPayload {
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

/**
 * Returns an empty list without email state. An error rules an account out whatever its state
 * says.
 */
export const connectedMailboxes = (email: EmailState | null): string[] =>
  (email?.accounts ?? [])
    .filter(({ state, error }) => !error && workingStates.includes(state.toLowerCase()))
    .map(({ address }) => address);
