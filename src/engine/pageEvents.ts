import { asRecord } from './records/coerce';

/** Which view of sharing opens, and with what. */
export interface SharingViewRequest {
  view: 'code' | 'share' | 'access' | 'explore' | 'bot';
  /** Of "code": a code, token or link to look at at once. */
  code?: string;
  /** Of "share"; absent for the selected bot. */
  botId?: string | undefined;
  /** Of "share": a chat that is offered beside the invite. */
  chatUrl?: string;
  /** Of "bot": its entry in the showcase. */
  slug?: string;
  /** Of "access": "requests", or the codes. */
  tab?: string;
}

/**
 * What the parts of the page tell each other, and with which detail. Code outside the client sends
 * and hears these events too, so their names and details never change.
 */
export interface PageEvents {
  // Asks for a screen.
  'tolva:c9-approve': { intentId: string };
  'tolva:desktop-first-run': undefined;
  'tolva:enter-pairing-code': undefined;
  'tolva:mac-bridge:deep-link': unknown;
  'tolva:migration-hub': { platform?: string; file?: File | Promise<File> } | undefined;
  'tolva:open-access': undefined;
  'tolva:open-activity-590': undefined;
  'tolva:open-apps-589': undefined;
  'tolva:open-automations-590': undefined;
  'tolva:open-bot-settings': undefined;
  'tolva:open-bots-home-r18': undefined;
  'tolva:open-computer-590': undefined;
  'tolva:open-computer-setup': { autoConnect?: boolean };
  'tolva:open-files-589': undefined;
  'tolva:open-files-panel-590': undefined;
  'tolva:open-live-screen': { sessionId: string } | undefined;
  'tolva:open-live-screen-full-577': undefined;
  'tolva:open-memory-590': undefined;
  'tolva:open-mobile-drawer566': undefined;
  'tolva:open-phone-pairing': undefined;
  'tolva:open-settings': { tab: string } | undefined;
  'tolva:open-shortcuts': undefined;
  'tolva:open-workspace-files-590': undefined;
  'tolva:r19': SharingViewRequest;
  'tolva:r19f-focus-bridge': { code: string | null };
  'tolva:r19-create': { task?: string };
  /** Without a code or a bot it asks for a code. */
  'tolva:r20c': { view: 'activate'; code?: string; catalogBotId?: string };
  /** A room itself with "open", else a window about rooms: "share-chat", "share-room", "new-group" or
   * "add". */
  'tolva:r20a': {
    view: string;
    roomId?: string;
    messageId?: string;
    /** The part of the room that opens. */
    tab?: string;
    botId?: string;
    /** The list of bots on a phone made way for it, and comes back when it is closed. */
    isFromHome?: boolean;
    threadId?: string;
  };
  'tolva:tma73-open-inbox': undefined;
  'tolva:t21': { view: string; computerId?: string; handoverId?: string; files?: boolean };
  'tolva:report-bug': undefined;
  'tolva:voice-prefill': { provider: string };
  'tolva:r19-toast': string;
  'tolva:r20a-toast': { id: number; text: string; undo?: () => void };

  // Acts in the open conversation, or opens another one.
  'tolva:composer-insert-seq70': { text: string };
  'tolva:find-conversation': undefined;
  'tolva:find-in-chat-590': undefined;
  'tolva:find-open-seq62': { open: boolean };
  'tolva:lightbox-seq62': { shots: { src: string; alt: string }[]; index: number };
  'tolva:open-conversation-menu': undefined;
  'tolva:reveal-message-seq62': { id: string };
  'tolva:start-fresh': undefined;
  'tolva:suggest-prompt': string;
  'tolva:tma73-select-bot': { botId: string; threadId?: string };
  'tolva:window-changed-seq62': undefined;

  // Stands beside the chat, or comes from there.
  'tolva:canvas-action-seq77': { label: string; value: string | null } & Artifact;
  'tolva:canvas-context-seq77': { context: string; artifactTitle: string; summary: string };
  'tolva:canvas-heal-seq77': { artifactId: string; text: string };
  'tolva:canvas-hydrate-seq78': { stateKey: string; data: unknown };
  'tolva:canvas-library-seq78': { tab?: string };
  'tolva:canvas-open-seq70': { kind: string; code: string; title?: string; messageId?: string };
  'tolva:canvas-picked-seq78': { picked: { selector: string; tag: string } } & Artifact;
  'tolva:canvas-sent-seq77': { ok: boolean; kind: 'action' | 'heal' };
  'tolva:second-opinion-seq70': { question: string; botId: string; messageId: string };
  'tolva:split-state-seq70': { open: boolean };
  'tolva:split-toggle-seq70': { open: boolean } | undefined;

  // Has changed.
  'tolva:bookmarks-seq69': readonly object[];
  'tolva:bot-appearance': { botId: string };
  'tolva:general-prefs': { key: string };
  'tolva:iux-leases-checked': undefined;
  'tolva:iux-shared': string;
  'tolva:mascot-r18': { botId: string } | { pack: string } | { pins: true } | { ui: string };
  'tolva:permissions-changed': unknown;
  'tolva:oauth-auto-on-seq64': { id: string; name: string };
  'tolva:seq60-show-main-bot': boolean;
  'tolva:starter-refresh': undefined;
  'tolva:tma73-state': object;
  'tolva:signed-out': { reason: 'signed-out' | 'other-session' };
}

interface Artifact {
  artifactTitle: string;
  version?: number;
}

export type PageEventName = keyof PageEvents;

/** Left out where an event may come without a detail. */
type Detail<Name extends PageEventName> = undefined extends PageEvents[Name]
  ? [detail?: PageEvents[Name]]
  : [detail: PageEvents[Name]];

/** Anybody may have sent the event: its detail is checked like every foreign value. */
type Listener = (detail: unknown, event: CustomEvent) => unknown;

export function tell<Name extends PageEventName>(name: Name, ...[detail]: Detail<Name>): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Hears several events, until the returned function is called. */
export function hearAll(listeners: { [Name in PageEventName]?: Listener }): () => void {
  const end = new AbortController();
  for (const [name, listener] of Object.entries(listeners)) {
    const hearOne = (event: Event) => listener((event as CustomEvent).detail, event as CustomEvent);
    window.addEventListener(name, hearOne, { signal: end.signal });
  }
  return () => end.abort();
}

/** Hears an event until the returned function is called. */
export const hear = (name: PageEventName, listener: Listener): (() => void) =>
  hearAll({ [name]: listener });

/**
 * Lets go of what one person has left in the page, before the next one meets it. After another session
 * of the same person everything stays.
 */
export const whenPersonLeaves = (forget: () => void): (() => void) =>
  hear('tolva:signed-out', (detail) => {
    if (asRecord(detail).reason === 'signed-out') forget();
  });
