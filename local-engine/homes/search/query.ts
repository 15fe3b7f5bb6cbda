export const searchScopes = ['all', 'threads', 'messages', 'memory'] as const;

/** A conversation outside the home, in which whoever searches is a member at this moment. */
export interface SoughtRoom {
  id: string;
  threadId: string;
  /** How its members see a message; nothing where they do not. */
  find(messageId: string): { id: string; authorName: string } | undefined;
}

export interface SearchQuery {
  text: string;
  scope: (typeof searchScopes)[number];
  withoutRoutines: boolean;
  /** Also chats that somebody has put away. */
  withArchive?: boolean;
  /** Also what bots have learned. They themselves read it in another way. */
  withSkills?: boolean;
  limit: number;
  botId?: string;
  threadId?: string;
  /** Threads from which nothing is wanted that was said since a message, nor their titles. */
  leftOut?: { threadId: string; since: number }[];
  rooms?: SoughtRoom[];
  /** Goes on behind an earlier answer, whose `next` this is: with its messages alone. */
  after?: string;
}
