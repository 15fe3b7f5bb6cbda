import { useEffect } from 'react';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { usePanelPlace } from './usePanelPlace';
import { watchScreen } from './watchScreen';

/** Opens the panel when the bot begins to use a screen. */
export function SidePanelAutoOpen() {
  const { engine } = useWorkspace();
  const isInTheWay = usePanelPlace() === 'instead';
  useEffect(() => sidePanel.blockAutoOpen(isInTheWay), [isInTheWay]);
  useEffect(() => watchScreen(engine, sidePanel.signalLiveScreen), [engine]);
  return null;
}
