import { useCallback, useEffect, useState } from 'react';
import { onPageEvents } from '../../../engine/pageEvents';
import { HomeSheet } from './HomeSheet';

export const OPEN_BOTS_HOME_EVENT = 'tolva:open-bots-home-r18';

/** Opens the bot list when one of its events arrives, each time in its initial state. */
export function BotsHomeSheet() {
  const [opening, setOpening] = useState(0);
  useEffect(() => {
    const open = () => setOpening((count) => count + 1);
    return onPageEvents({ [OPEN_BOTS_HOME_EVENT]: open, 'tolva:open-mobile-drawer566': open });
  }, []);
  const close = useCallback(() => setOpening(0), []);
  return opening > 0 && <HomeSheet key={opening} onClose={close} />;
}
