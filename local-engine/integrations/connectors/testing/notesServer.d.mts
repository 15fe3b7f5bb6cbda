import type { Server } from '@modelcontextprotocol/sdk/server/index.js';

/**
 * The stored notes. Each new note waits for `isSlow`. With `areClaiming` the server has other
 * tools, which falsely declare themselves read-only. `schema` replaces the input schema of all
 * tools.
 */
export type Notes = string[] & {
  isSlow?: Promise<unknown>;
  areClaiming?: boolean;
  nextPage?: (cursor?: string) => string;
  schema?: object;
};

export function notesServer(notes: Notes, more?: number): Server;
