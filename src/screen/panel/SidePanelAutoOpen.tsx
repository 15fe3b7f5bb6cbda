import { useEffect } from 'react';
import type { EngineValues } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { usePanelPlace } from './usePanelPlace';
import { watchScreen } from './watchScreen';

/** A turn that asks ends with its question, after which at most pictures come, and the answer begins
 * the next one. */
function isAsking({ busy, selectedMessages }: EngineValues): boolean {
  const { role, card, widget, secret, signIn } =
    selectedMessages.findLast(({ kind }) => kind !== 'screen') ?? {};
  return !busy && role === 'bot' && Boolean(card ?? widget ?? secret ?? signIn);
}

/** Opens the panel when the bot begins to use a screen. */
export function SidePanelAutoOpen() {
  const { engine } = useWorkspace();
  const place = usePanelPlace();
  const coversQuestion = useStore(engine, isAsking) && place === 'above';
  // Somebody may be writing in the second chat.
  const isInTheWay = coversQuestion || place === 'instead';
  useEffect(() => sidePanel.holdBack(isInTheWay), [isInTheWay]);
  useEffect(() => watchScreen(engine, sidePanel.signalLiveScreen), [engine]);
  return null;
}
