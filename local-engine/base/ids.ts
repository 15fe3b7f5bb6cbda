import { createHash, randomBytes, randomInt, randomUUID } from 'node:crypto';

export const newId = (): string => randomUUID();

/** Whether an id may be one that this program has given. Names of files are made of them. */
export const isOwnId = (id: unknown): id is string =>
  typeof id === 'string' && /^[\w-]{1,64}$/.test(id);

export const newToken = (): string => randomBytes(32).toString('base64url');

export const hashOf = (text: string): string => createHash('sha256').update(text).digest('hex');

/** Without letters and digits that look alike when read aloud or typed from another screen. */
const alphabet = 'ABCDEFGHJKMNPQRSTVWXYZ23456789';

const fourLetters = (): string =>
  Array.from({ length: 4 }, () => alphabet[randomInt(alphabet.length)]).join('');

export const newCode = (groups: number): string =>
  Array.from({ length: groups }, fourLetters).join('-');

/** A code as typed: blanks, hyphens and letter case do not matter. */
export const plainCode = (code: string): string => code.replace(/[\s-]/g, '').toUpperCase();
