export const searchScopes = ['all', 'threads', 'messages', 'memory'] as const;

/** In characters. */
export const MAX_QUERY_LENGTH = 300;

/** A room of which the searching person is a member at this moment. */
export interface SearchableRoom {
  id: string;
  /** Returns the message as the members see it, or undefined if it is hidden from them. */
  find(messageId: string): { id: string; authorName: string } | undefined;
}

export interface SearchQuery {
  /** Only the first `MAX_QUERY_LENGTH` characters count. Models may send more. */
  text: string;
  scope: (typeof searchScopes)[number];
  withoutRoutines: boolean;
  /** Also searches chats that the user has archived. */
  withArchive?: boolean;
  /** Also searches skills. Bots read their skills in another way, so they search without them. */
  withSkills?: boolean;
  limit: number;
  botId?: string;
  threadId?: string;
  /**
   * Threads that are excluded with their titles and all messages from the sequence number `since`
   * on.
   */
  leftOut?: { threadId: string; since: number }[];
  /** By the id of their thread. */
  rooms?: Map<string, SearchableRoom>;
  /**
   * The `next` value of an earlier response. The search then continues after it, and returns only
   * messages.
   */
  after?: string;
}
