const listeners = new Set<() => void>();

export function onRefreshActivity(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Makes the open activity tab reload its log. */
export function refreshActivityTab(): void {
  for (const listener of listeners) listener();
}
