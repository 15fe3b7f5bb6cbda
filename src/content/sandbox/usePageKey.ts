import { useMemo } from 'react';
import { artifactId } from '../canvas/artifacts';
import { usePageChat } from '../pageChat';

/** Names a page with its chat: to its user, the same page in two chats is two pages. */
export function usePageKey(html: string, knownId?: string): string {
  const { id } = usePageChat();
  return useMemo(() => `${id} ${knownId ?? artifactId('html', html)}`, [id, html, knownId]);
}
