import { createHmac, timingSafeEqual } from 'node:crypto';
import { asFields, textIn } from '../base/http/input';

export interface TelegramUser {
  id: string;
  /** As the owner of an account knows them again. */
  name: string;
}

/** Pages keep their launch data, so old ones must end. */
const LIFETIME = 24 * 3600_000;

const hmac = (key: string | Buffer, text: string) =>
  createHmac('sha256', key).update(text).digest();

/** How Telegram signs what it hands to a Mini App: with the token of the bot that opened it. */
export function signLaunch(fields: URLSearchParams, botToken: string): string {
  const signed = new URLSearchParams(fields);
  signed.delete('hash');
  signed.sort();
  const lines = [...signed].map((field) => field.join('='));
  return hmac(hmac('WebAppData', botToken), lines.join('\n')).toString('hex');
}

function readUser(text: string | null): TelegramUser | null {
  try {
    const user = asFields(JSON.parse(text ?? ''));
    const id = textIn(user, 'id');
    const [username, firstName] = [textIn(user, 'username'), textIn(user, 'first_name')];
    return /^\d{1,16}$/.test(id) ? { id, name: username ? `@${username}` : firstName } : null;
  } catch {
    return null;
  }
}

/** Who has opened the Mini App; null when Telegram has not signed this, or too long ago. */
export function readLaunch(initData: string, botToken: string, now: number): TelegramUser | null {
  const fields = new URLSearchParams(initData);
  const given = Buffer.from(fields.get('hash') ?? '');
  const own = Buffer.from(signLaunch(fields, botToken));
  if (given.length !== own.length || !timingSafeEqual(given, own)) return null;
  const isFresh = now - Number(fields.get('auth_date')) * 1000 < LIFETIME;
  return isFresh ? readUser(fields.get('user')) : null;
}
