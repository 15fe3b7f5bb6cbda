import type { Server } from '@modelcontextprotocol/sdk/server/index.js';

/** What was noted; `isSlow` holds each new note back until it resolves. */
export type Notes = string[] & { isSlow?: Promise<unknown> };

export function notesServer(notes: Notes, more?: number): Server;
