import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { McpServerSettings } from '../../engine/endpoints/mcpServerForm';
import { NEW_SERVER, takeAskedServer } from './openServer';

/** Shows the server to which somebody was led, or nothing yet for a new one, once the page with the list
 * can be seen. */
export function useAskedServer(
  page: RefObject<HTMLElement | null>,
  servers: McpServerSettings[] | null,
  show: (server: McpServerSettings | null) => void,
): void {
  const showNow = useEffectEvent(show);
  useEffect(() => {
    if (!servers) return;
    let frame = 0;
    const look = () => {
      // What stays hidden until all parts of the page are there takes no focus.
      if (page.current && getComputedStyle(page.current).visibility === 'hidden') {
        frame = requestAnimationFrame(look);
        return;
      }
      const name = takeAskedServer();
      const server = servers.find((one) => one.name === name);
      if (server || name === NEW_SERVER) showNow(server ?? null);
    };
    look();
    return () => cancelAnimationFrame(frame);
  }, [servers, page]);
}
