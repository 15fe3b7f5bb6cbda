import { useCallback, useEffect, useState } from 'react';
import { hearAll } from '../../../engine/pageEvents';
import { HomeSheet } from './HomeSheet';

export const OPEN_BOTS_HOME_EVENT = 'tolva:open-bots-home-r18';

/** Waits for its events; each of them opens the sheet afresh. */
export function BotsHomeSheet() {
  const [opening, setOpening] = useState(0);
  useEffect(() => {
    const open = () => setOpening((count) => count + 1);
    return hearAll({ [OPEN_BOTS_HOME_EVENT]: open, 'tolva:open-mobile-drawer566': open });
  }, []);
  const close = useCallback(() => setOpening(0), []);
  return opening > 0 && <HomeSheet key={opening} onClose={close} />;
}
