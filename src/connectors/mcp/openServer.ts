import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { McpServerSettings } from '../../engine/endpoints/mcpServerForm';

let requestedServer: string | null = null;

/** Opens the settings page with the MCP servers and scrolls to the server with this name. */
export function openServer(openSettings: (tab: string) => void, name: string): void {
  requestedServer = name;
  openSettings('skills');
}

/** Used in place of a server name to open the form for a new server. */
export const NEW_SERVER = '';

export function consumeRequestedServer(): string | null {
  const name = requestedServer;
  requestedServer = null;
  return name;
}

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
