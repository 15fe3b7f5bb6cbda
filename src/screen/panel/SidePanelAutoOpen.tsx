import { useEffect } from 'react';
import { hasScreen } from '../../shell/screens/table';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { watchScreen } from './watchScreen';

/** Opens the panel when the bot begins to use a screen. */
export function SidePanelAutoOpen() {
  const { engine } = useWorkspace();
  useEffect(() => {
    if (hasScreen('ScreenTab')) return watchScreen(engine, sidePanel.signalLiveScreen);
  }, [engine]);
  return null;
}
