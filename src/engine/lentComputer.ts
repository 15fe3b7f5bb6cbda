// What may be lent of a computer. The client builds its requests with these limits, and the engine
// applies them to every request.

export const MAX_LENT_FOLDERS = 10;
export const MAX_LENT_APPS = 12;

/** Guests never get access to these. */
export const ALWAYS_CLOSED = ['passwords', 'keys', 'file_delete'];
