import { useEffect } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { usePanelPosition } from './usePanelPosition';
import { watchScreen } from './watchScreen';

/**
 * Opens the side panel when the bot starts to use a screen. It never covers a card that waits for
 * the user.
 */
export function SidePanelAutoOpen() {
  const { engine } = useWorkspace();
  const position = usePanelPosition();
  const isWaiting = useStore(engine, ({ selectedTask }) => selectedTask?.waiting === true);
  const coversCard = isWaiting && position === 'above';
  const isBlocked = coversCard || position === 'instead';
  useEffect(() => sidePanel.blockAutoOpen(isBlocked), [isBlocked]);
  useEffect(() => {
    if (coversCard && sidePanel.state.get().tab === 'live') sidePanel.hide();
  }, [coversCard]);
  useEffect(() => watchScreen(engine, sidePanel.signalLiveScreen), [engine]);
  return null;
}
