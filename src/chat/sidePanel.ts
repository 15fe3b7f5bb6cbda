import type { HtmlArtifact, Message } from '../engine/records/types';
import type { Store } from '../engine/store';

export type SidePanelPreview =
  | { kind: 'image'; src: string; name: string; download?: () => void }
  | { kind: 'text'; text: string; name: string; download?: () => void }
  | { kind: 'file'; name: string; mime?: string; download?: () => void }
  | { kind: 'html'; payload: HtmlArtifact }
  | { kind: 'widget'; message: Message };

interface SidePanel {
  /** Read it with `useStore(sidePanel.state, (state) => state.tab)`. */
  state: Store<{ open: boolean; tab: string; badge: number }>;
  openSidePanelLive(messageId?: string): void;
  openSidePanelActivity(): void;
  showSidePanelPreview(preview: SidePanelPreview): void;
}

/**
 * The panel beside the chat. Null as long as the client has none: leave out every control that
 * would only open it.
 */
export const sidePanel = null as SidePanel | null;
