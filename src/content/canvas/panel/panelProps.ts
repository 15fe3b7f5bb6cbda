import type { CanvasPanelState } from '../panelState';
import type { PanelContext } from './panelContext';
import type { PanelSession } from './panelSession';

/** The props that the components of the panel share. */
export interface PanelProps {
  state: CanvasPanelState;
  context: PanelContext;
  session: PanelSession;
  /** Whether the diff is shown instead of the selected tab. */
  isDiffShown: boolean;
  setDiffShown: (isShown: boolean) => void;
}
