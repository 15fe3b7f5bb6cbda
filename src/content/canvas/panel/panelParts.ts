import type { CanvasPanelState } from '../panelState';
import type { PanelFacts } from './panelFacts';
import type { PanelSession } from './panelSession';

/** What the parts of the panel draw from. */
export interface PanelParts {
  state: CanvasPanelState;
  facts: PanelFacts;
  session: PanelSession;
  /** The comparison stands in place of the tab. */
  isDiffShown: boolean;
  setDiffShown: (isShown: boolean) => void;
}
