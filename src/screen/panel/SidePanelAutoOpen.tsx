import { useEffect } from 'react';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { usePanelPosition } from './usePanelPosition';
import { watchScreen } from './watchScreen';

/** Opens the side panel when the bot starts to use a screen. */
export function SidePanelAutoOpen() {
  const { engine } = useWorkspace();
  const replacesChat = usePanelPosition() === 'instead';
  useEffect(() => sidePanel.blockAutoOpen(replacesChat), [replacesChat]);
  useEffect(() => watchScreen(engine, sidePanel.signalLiveScreen), [engine]);
  return null;
}
