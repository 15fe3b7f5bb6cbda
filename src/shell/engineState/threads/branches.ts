import type { Message } from '../../../engine/records/types';

/**
 * Returns whether a message can be part of a branch. Messages without this field cannot. The
 * parent of the first message is null.
 */
const hasParentField = (message: Message): message is Message & { parentId: string | null } =>
  message.parentId !== undefined;

/** Whether a question has more than one version. */
export function hasBranches(messages: Message[]): boolean {
  const parents = new Set<string | null>();
  for (const message of messages) {
    if (message.role !== 'user' || message.kind !== 'text' || !hasParentField(message)) continue;
    if (parents.has(message.parentId)) return true;
    parents.add(message.parentId);
  }
  return false;
}

/** Follows the newest replies from a message to the end of its branch. */
export function latestBranchLeaf(messages: Message[], messageId: string): string {
  const newestChild = new Map<string, Message>();
  for (const message of messages) {
    if (!message.parentId) continue;
    const newest = newestChild.get(message.parentId);
    if (!newest || message.at >= newest.at) newestChild.set(message.parentId, message);
  }
  const visited = new Set<string>();
  let leaf = messageId;
  while (!visited.has(leaf)) {
    visited.add(leaf);
    const next = newestChild.get(leaf)?.id;
    if (next === undefined || visited.has(next)) return leaf;
    leaf = next;
  }
  return leaf;
}

/** Returns the messages of a branch, from the first message of the thread to the leaf. */
export function branchPath(messages: Message[], leafId: string | null): Message[] {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const path = new Set<Message>();
  let message = leafId ? byId.get(leafId) : undefined;
  while (message && !path.has(message)) {
    path.add(message);
    message = message.parentId ? byId.get(message.parentId) : undefined;
  }
  return [...path].reverse();
}

/**
 * Returns the messages of the branch that ends with the leaf. Returns the same list if there is
 * nothing to hide.
 */
export function visibleBranchMessages(messages: Message[], leafId: string | null): Message[] {
  if (!leafId || !hasBranches(messages)) return messages;
  const path = new Set(branchPath(messages, latestBranchLeaf(messages, leafId)));
  if (path.size === 0) return messages;
  return messages.filter((message) => path.has(message) || !hasParentField(message));
}
