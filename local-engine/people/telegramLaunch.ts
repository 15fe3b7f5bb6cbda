import { createHmac, timingSafeEqual } from 'node:crypto';
import { collapseText } from '../../src/engine/migration/text';
import { asFields, getText } from '../base/http/input';

export interface TelegramUser {
  id: string;
  /** Belongs to one person only. Empty if the person has none. */
  username: string;
  /** Anything that the person likes, also the username of somebody else. */
  firstName: string;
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
    if (!/^\d{1,16}$/.test(id)) return null;
    const username = collapseText(getText(user, 'username'));
    return { id, username, firstName: collapseText(getText(user, 'first_name')) };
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
