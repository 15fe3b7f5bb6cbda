import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { McpServerSettings } from '../../engine/endpoints/mcpServerForm';
import { takeAskedServer } from './openServer';

/** Shows the server to which somebody was led, once the page with the list can be seen. */
export function useAskedServer(
  page: RefObject<HTMLElement | null>,
  servers: McpServerSettings[] | null,
  show: (server: McpServerSettings) => void,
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
      if (server) showNow(server);
    };
    look();
    return () => cancelAnimationFrame(frame);
  }, [servers, page]);
}
