import { createHash, randomBytes, randomInt, randomUUID } from 'node:crypto';

export const newId = (): string => randomUUID();

/**
 * Whether an id has the form of those that Tolva creates. Ids become file names, so a path must
 * not pass.
 */
export const isValidId = (id: unknown): id is string =>
  typeof id === 'string' && /^[\w-]{1,64}$/.test(id);

/** Whether an id has exactly the form that `newId` gives. Fixed accounts have ids of other forms. */
export const isGeneratedId = (id: unknown): id is string =>
  typeof id === 'string' && /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(id);

/**
 * Whether a file or folder can have its name from the engine: an id, perhaps with an ending such as
 * `.part` or `-journal`. Anything else was put there by a person.
 */
export const isGeneratedName = (name: string): boolean =>
  isGeneratedId(name.replace(/[.-](part|journal|wal|shm)$/, ''));

export const newToken = (): string => randomBytes(32).toString('base64url');

export const hashOf = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex');

/** Leaves out letters and digits that look or sound alike. */
const alphabet = 'ABCDEFGHJKMNPQRSTVWXYZ23456789';

const randomGroup = (): string =>
  Array.from({ length: 4 }, () => alphabet[randomInt(alphabet.length)]).join('');

export const newCode = (groups: number): string =>
  Array.from({ length: groups }, randomGroup).join('-');

/** Ignores spaces, hyphens and letter case in a typed code. */
export const normalizeCode = (code: string): string => code.replace(/[\s-]/g, '').toUpperCase();
