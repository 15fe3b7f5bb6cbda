import { createHmac, timingSafeEqual } from 'node:crypto';
import { asFields, getText } from '../base/http/input';

export interface TelegramUser {
  id: string;
  /** The name by which the account's owner recognises the person. */
  name: string;
}

/** Pages store their launch data, so old data must expire. */
const LIFETIME = 24 * 3600_000;

const hmac = (key: string | Buffer, text: string) =>
  createHmac('sha256', key).update(text).digest();

/** Signs launch data as Telegram does for a Mini App: with the token of the bot that opened it. */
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
    const id = getText(user, 'id');
    const [username, firstName] = [getText(user, 'username'), getText(user, 'first_name')];
    return /^\d{1,16}$/.test(id) ? { id, name: username ? `@${username}` : firstName } : null;
  } catch {
    return null;
  }
}

/** Returns who opened the Mini App, or null if the signature is wrong or too old. */
export function readLaunch(initData: string, botToken: string, now: number): TelegramUser | null {
  const fields = new URLSearchParams(initData);
  const given = Buffer.from(fields.get('hash') ?? '');
  const expectedHash = Buffer.from(signLaunch(fields, botToken));
  if (given.length !== expectedHash.length || !timingSafeEqual(given, expectedHash)) return null;
  const isFresh = now - Number(fields.get('auth_date')) * 1000 < LIFETIME;
  return isFresh ? readUser(fields.get('user')) : null;
}
