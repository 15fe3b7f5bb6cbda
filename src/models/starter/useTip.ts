/*
 * Chooses the tip that belongs below the last answer, from the caller's status, signals fetched
 * after an answer and a check for a paired Telegram bridge. The signals come first: the pairing
 * check waits for their response and runs only if they leave the question open. The merged result
 * goes to pickStarterCard together with the card already shown in this session. The chosen tip is
 * then written back to the session, so later renders know about it.
 */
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

/**
 * A failed load counts as not paired, so the result is false and not a rejection. A disconnected
 * bridge still counts as paired while it lists a device.
 */
async function isTelegramPaired(): Promise<boolean> {
  const bridge = await lazyFunctions.telegramBridge.loadTelegramBridgeStatus().catch(() => null);
  if (!bridge?.available) return false;
  return bridge.status !== 'disconnected' || bridge.devices.length > 0;
}

export type TipContext = Pick<
  TipSituation,
  'answersInThread' | 'busy' | 'lastIsAnswer' | 'onStarterModel' | 'choiceCardVisible'
> & { status: StarterStatus };

/** Returns the tip to show below the last answer, or null. */
export function useTip(context: TipContext) {
  const { status, answersInThread, busy } = context;
  // Null means that no response has arrived. `{ signals: null }` is a response without signals,
  // and that is enough to let the pairing check start.
  const [response, setResponse] = useState<{ signals: StarterSignals | null } | null>(null);
  const [clientPaired, setClientPaired] = useState<boolean | null>(null);
  const [sessionShown, setSessionShown] = useState(readStarterSessionCard);
  // Only the setter is used. The dismissal is read through isStarterCardDismissedToday, so this
  // state just causes the render that reads it again.
  const [, setHidden] = useState<Tip | null>(null);

  const isWanted = status.available && answersInThread >= 1;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the signals may change after each answer
  useEffect(() => {
    if (!isWanted || busy) return;
    let isCurrent = true;
    void fetchStarterCardsStatus().then((signals) => isCurrent && setResponse({ signals }));
    return () => {
      isCurrent = false;
    };
  }, [isWanted, answersInThread, busy]);

  const base = status.available ? status.signals93 : STARTER_CARDS_DEFAULTS;
  const signals = mergeStarterCardsState(base, response?.signals ?? null);
  const needsPairingCheck =
    response !== null &&
    isWanted &&
    clientPaired === null &&
    signals.telegramPaired === null &&
    starterPhase(status) !== 'off';
  useEffect(() => {
    if (!needsPairingCheck) return;
    let isCurrent = true;
    void isTelegramPaired().then((isPaired) => isCurrent && setClientPaired(isPaired));
    return () => {
      isCurrent = false;
    };
  }, [needsPairingCheck]);

  const dueTip = pickStarterCard({
    ...context,
    signals,
    clientPaired,
    sessionShown,
    dismissedToday: isStarterCardDismissedToday,
  });
  // The intro waits for a known pairing state. False is known too: only null on both sides holds
  // it back.
  const isIntroReady = (clientPaired ?? signals.telegramPaired) !== null;
  const tip = dueTip === 'intro' && !isIntroReady ? null : dueTip;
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
