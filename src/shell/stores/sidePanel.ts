import { deviceStorage } from '../../engine/deviceStorage';
import { onUserSignOut } from '../../engine/pageEvents';
import type { HtmlArtifact, Message } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import type { Selection } from '../engineState/types';

export type SidePanelPreview =
  | { kind: 'image'; src: string; name: string; download?: () => void }
  | { kind: 'text'; text: string; name: string; download?: () => void }
  | { kind: 'file'; name: string; mime?: string; download?: () => void }
  | { kind: 'html'; payload: HtmlArtifact; thread: Selection }
  | { kind: 'widget'; message: Message; thread: Selection };

export type SidePanelTab = 'live' | 'preview' | 'activity' | 'computer' | 'files' | 'data';
export type ComputerView = 'overview' | 'browser';

interface SidePanelState {
  open: boolean;
  tab: SidePanelTab;
  preview: SidePanelPreview | null;
  /** Whether the user has closed the panel. It then no longer opens by itself. */
  userClosed: boolean;
  /** Set while the panel would cover a second chat or a card that waits for the user. */
  isAutoOpenBlocked: boolean;
  /** The number of changes on the bot's screen since the panel was closed. */
  badge: number;
  /** The message whose screenshot the panel was asked to show. */
  screenMessageId: string | null;
  computerView: ComputerView;
}

const closedKey = 'tolva-577-side-panel-closed';

const state = createStore<SidePanelState>({
  open: false,
  tab: 'live',
  preview: null,
  userClosed: deviceStorage.read(closedKey) === '1',
  isAutoOpenBlocked: false,
  badge: 0,
  screenMessageId: null,
  computerView: 'overview',
});

function openOn(tab: SidePanelTab, change: Partial<SidePanelState> = {}): void {
  deviceStorage.remove(closedKey);
  state.set({ open: true, tab, userClosed: false, badge: 0, ...change });
}

const getImageUrl = (preview: SidePanelPreview | null): string =>
  preview?.kind === 'image' ? preview.src : '';

/** Replaces the preview and releases the previous image, which the panel owns. */
function setPreview(preview: SidePanelPreview | null, change: Partial<SidePanelState>): void {
  const old = getImageUrl(state.get().preview);
  if (old.startsWith('blob:') && old !== getImageUrl(preview)) URL.revokeObjectURL(old);
  state.set({ preview, badge: 0, ...change });
}

onUserSignOut(() => setPreview(null, { open: false, screenMessageId: null }));

/**
 * Whether a screenshot may replace the current tab, because the tab shows nothing that the user
 * has opened.
 */
const canShowScreen = ({ tab, preview }: SidePanelState): boolean =>
  tab !== 'activity' && tab !== 'computer' && !(tab === 'preview' && preview);

/** The side panel beside the chat. The page has one, and every screen can open it. */
export const sidePanel = {
  /** Read it with `useStore(sidePanel.state, (state) => state.tab)`. */
  state,

  openSidePanelLive(screenMessageId = state.get().screenMessageId): void {
    openOn('live', { screenMessageId });
  },

  openSidePanelFiles: (): void => openOn('files'),

  openSidePanelActivity: (): void => openOn('activity'),

  openSidePanelComputer: (computerView: ComputerView = 'overview'): void =>
    openOn('computer', { computerView }),

  showSidePanelPreview: (preview: SidePanelPreview): void =>
    setPreview(preview, { open: true, tab: 'preview' }),

  setSidePanelTab: (tab: SidePanelTab): void => state.set({ tab }),

  setSidePanelComputerView: (computerView: ComputerView): void => state.set({ computerView }),

  closeSidePanel(): void {
    deviceStorage.write(closedKey, '1');
    state.set({ open: false, userClosed: true });
  },

  /**
   * Closes the panel to make room for something else. Unlike after `closeSidePanel()`, it may
   * open by itself again.
   */
  hide: (): void => state.set({ open: false }),

  /** `true` keeps the panel from opening by itself. */
  blockAutoOpen: (isAutoOpenBlocked: boolean): void => state.set({ isAutoOpenBlocked }),

  /** Call it when the bot's screen has something to show. */
  signalLiveScreen(screenMessageId = state.get().screenMessageId): void {
    state.set((now) => {
      if (!now.open && (now.userClosed || now.isAutoOpenBlocked))
        return { screenMessageId, badge: now.badge + 1 };
      if (now.open && !canShowScreen(now)) return { screenMessageId };
      return { screenMessageId, open: true, tab: 'live', badge: 0 };
    });
  },
};

export type SidePanel = typeof sidePanel;
