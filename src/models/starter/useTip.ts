import { useEffect, useState } from 'react';
import { lazyFunctions } from '../../shell/screens/lazyFunctions';
import {
  fetchStarterCardsStatus,
  mergeStarterCardsState,
  STARTER_CARDS_DEFAULTS,
  type StarterSignals,
} from './signals';
import { type StarterStatus, starterPhase } from './status';
import {
  dismissStarterCardToday,
  isStarterCardDismissedToday,
  pickStarterCard,
  readStarterSessionCard,
  type Tip,
  type TipSituation,
  writeStarterSessionCard,
} from './tips';

async function isTelegramPaired(): Promise<boolean> {
  const bridge = await lazyFunctions.telegramBridge.loadTelegramBridgeStatus().catch(() => null);
  if (!bridge?.available) return false;
  return bridge.status !== 'disconnected' || bridge.devices.length > 0;
}

export type TipPlace = Pick<
  TipSituation,
  'answersInThread' | 'busy' | 'lastIsAnswer' | 'onStarterModel' | 'choiceCardVisible'
> & { status: StarterStatus };

/** The tip that is due below the last answer, if any. */
export function useTip(place: TipPlace) {
  const { status, answersInThread, busy } = place;
  const [news, setNews] = useState<{ signals: StarterSignals | null } | null>(null);
  const [clientPaired, setClientPaired] = useState<boolean | null>(null);
  const [sessionShown, setSessionShown] = useState(readStarterSessionCard);
  const [, setHidden] = useState<Tip | null>(null);

  const isWanted = status.available && answersInThread >= 1;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each further answer changes what is left
  useEffect(() => {
    if (!isWanted || busy) return;
    let isCurrent = true;
    void fetchStarterCardsStatus().then((signals) => isCurrent && setNews({ signals }));
    return () => {
      isCurrent = false;
    };
  }, [isWanted, answersInThread, busy]);

  const base = status.available ? status.signals93 : STARTER_CARDS_DEFAULTS;
  const signals = mergeStarterCardsState(base, news?.signals ?? null);
  const isPairingOpen =
    news !== null &&
    isWanted &&
    clientPaired === null &&
    signals.telegramPaired === null &&
    starterPhase(status) !== 'off';
  useEffect(() => {
    if (!isPairingOpen) return;
    let isCurrent = true;
    void isTelegramPaired().then((isPaired) => isCurrent && setClientPaired(isPaired));
    return () => {
      isCurrent = false;
    };
  }, [isPairingOpen]);

  const due = pickStarterCard({
    ...place,
    signals,
    clientPaired,
    sessionShown,
    dismissedToday: isStarterCardDismissedToday,
  });
  const isIntroReady = (clientPaired ?? signals.telegramPaired) !== null;
  const tip = due === 'intro' && !isIntroReady ? null : due;
  useEffect(() => {
    if (!tip || tip === sessionShown) return;
    writeStarterSessionCard(tip);
    setSessionShown(tip);
  }, [tip, sessionShown]);

  const hide = (shown: Tip) => {
    dismissStarterCardToday(shown);
    setHidden(shown);
  };
  return { tip, signals, hide };
}
