import { useCallback, useEffect, useState } from 'react';
import { HomeSheet } from './HomeSheet';
import { BotModelsHost } from './models/BotModelsHost';

export const OPEN_BOTS_HOME_EVENT = 'tolva:open-bots-home-r18';
const openEvents = [OPEN_BOTS_HOME_EVENT, 'tolva:open-mobile-drawer566'];

/** Waits for its events; each of them opens the sheet afresh. */
export function BotsHomeSheet() {
  const [opening, setOpening] = useState(0);
  useEffect(() => {
    const open = () => setOpening((count) => count + 1);
    for (const name of openEvents) window.addEventListener(name, open);
    return () => {
      for (const name of openEvents) window.removeEventListener(name, open);
    };
  }, []);
  const close = useCallback(() => setOpening(0), []);
  return (
    <>
      {opening > 0 && <HomeSheet key={opening} onClose={close} />}
      <BotModelsHost />
    </>
  );
}
