import { deviceStorage } from '../../engine/deviceStorage';
import { whenPersonLeaves } from '../../engine/pageEvents';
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
  /** The user has shut the panel: it no longer opens by itself. */
  userClosed: boolean;
  /** The panel would take the place of a second chat, in which somebody may be writing. */
  isHeldBack: boolean;
  /** What has happened on the bot's screen while the panel was kept shut. */
  badge: number;
  /** The picture of the bot's screen that was asked for. */
  screenMessageId: string | null;
  computerView: ComputerView;
}

const closedKey = 'tolva-577-side-panel-closed';

const state = createStore<SidePanelState>({
  open: false,
  tab: 'live',
  preview: null,
  userClosed: deviceStorage.read(closedKey) === '1',
  isHeldBack: false,
  badge: 0,
  screenMessageId: null,
  computerView: 'overview',
});

function openOn(tab: SidePanelTab, change: Partial<SidePanelState> = {}): void {
  deviceStorage.remove(closedKey);
  state.set({ open: true, tab, userClosed: false, badge: 0, ...change });
}

const pictureOf = (preview: SidePanelPreview | null): string =>
  preview?.kind === 'image' ? preview.src : '';

/** The panel owns the address of a picture that was loaded for it, and ends it. */
function takePreview(preview: SidePanelPreview | null, change: Partial<SidePanelState>): void {
  const old = pictureOf(state.get().preview);
  if (old.startsWith('blob:') && old !== pictureOf(preview)) URL.revokeObjectURL(old);
  state.set({ preview, badge: 0, ...change });
}

whenPersonLeaves(() => takePreview(null, { open: false, screenMessageId: null }));

/** A picture of the bot's screen takes the place of a tab that shows nothing of its own. */
const givesWay = ({ tab, preview }: SidePanelState): boolean =>
  tab !== 'activity' && tab !== 'computer' && !(tab === 'preview' && preview);

/** The panel beside the chat. There is one in the page, and every screen may open it. */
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
    takePreview(preview, { open: true, tab: 'preview' }),

  setSidePanelTab: (tab: SidePanelTab): void => state.set({ tab }),

  setSidePanelComputerView: (computerView: ComputerView): void => state.set({ computerView }),

  closeSidePanel(): void {
    deviceStorage.write(closedKey, '1');
    state.set({ open: false, userClosed: true });
  },

  /** Leaves its room to something else, and may open by itself again. */
  giveWay: (): void => state.set({ open: false }),

  /** Whether the panel may not open by itself. */
  holdBack: (isHeldBack: boolean): void => state.set({ isHeldBack }),

  /** Something can be seen on the bot's screen. */
  signalLiveScreen(screenMessageId = state.get().screenMessageId): void {
    state.set((now) => {
      if (!now.open && (now.userClosed || now.isHeldBack))
        return { screenMessageId, badge: now.badge + 1 };
      if (now.open && !givesWay(now)) return { screenMessageId };
      return { screenMessageId, open: true, tab: 'live', badge: 0 };
    });
  },
};

export type SidePanel = typeof sidePanel;
