import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { McpServerSettings } from '../../engine/endpoints/mcpServerForm';
import { consumeRequestedServer, NEW_SERVER } from './openServer';

/**
 * Calls `show` with the server that `openServer` requested, or with null for a new one, as soon
 * as the page is visible.
 */
export function useRequestedServer(
  page: RefObject<HTMLElement | null>,
  servers: McpServerSettings[] | null,
  show: (server: McpServerSettings | null) => void,
): void {
  const onShow = useEffectEvent(show);
  useEffect(() => {
    if (!servers) return;
    let frame = 0;
    const tryToShow = () => {
      // A hidden element cannot take the focus. The page stays hidden until all of its parts have
      // loaded.
      if (page.current && getComputedStyle(page.current).visibility === 'hidden') {
        frame = requestAnimationFrame(tryToShow);
        return;
      }
      const name = consumeRequestedServer();
      const server = servers.find((one) => one.name === name);
      if (server || name === NEW_SERVER) onShow(server ?? null);
    };
    tryToShow();
    return () => cancelAnimationFrame(frame);
  }, [servers, page]);
}
