/** The message that the next message replies to. There is at most one in the whole client. */
export interface ReplyTarget {
  threadId: string;
  messageId: string;
  author: string;
  text: string;
}

let current: ReplyTarget | null = null;
const listeners = new Set<() => void>();

export function setReplyTo(target: ReplyTarget | null): void {
  current = target;
  for (const listener of [...listeners]) listener();
}

export const getReplyTo = (): ReplyTarget | null => current;

export function subscribeReplyTo(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/**
 * Call it when the message is written, not when it is sent, because the target may change in
 * between.
 */
export function replyToIdFor(threadId: string): string | undefined {
  return current?.threadId === threadId ? current.messageId : undefined;
}
