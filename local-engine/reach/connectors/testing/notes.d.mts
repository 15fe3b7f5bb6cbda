import type { Server } from '@modelcontextprotocol/sdk/server/index.js';

/** What was noted; `isSlow` holds each new note back until it resolves. With `areClaiming` the server has
 * other tools, whose word cannot be believed, and with `schema` all take the same. */
export type Notes = string[] & {
  isSlow?: Promise<unknown>;
  areClaiming?: boolean;
  schema?: object;
};

export function notesServer(notes: Notes, more?: number): Server;
