import { asRecord } from './records/coerce';
import type { Message } from './records/types';

/** The details of the event that opens one of the views for sharing bots. */
export interface SharingViewRequest {
  view: 'code' | 'share' | 'access' | 'explore' | 'bot';
  /** For "code": a code, token or link that is checked immediately. */
  code?: string;
  /** For "share": the bot to share. Missing if it is the selected bot. */
  botId?: string | undefined;
  /** For "share": a chat that is offered together with the invite. */
  chatUrl?: string;
  /** For "bot": its entry in the showcase. */
  slug?: string;
  /** For "access": "requests" opens the list of requests. Without it, the list of codes opens. */
  tab?: string;
}

/**
 * The events that parts of the page send to each other, with their details. Code outside the
 * client sends and receives them too, so names and details must never change.
 */
export interface PageEvents {
  // The following events open a screen.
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
  /** Without a code or a bot, the screen asks for a code. */
  'tolva:r20c': { view: 'activate'; code?: string; catalogBotId?: string };
  /**
   * The view "open" shows the room itself. "share-chat", "share-room", "new-group" and "add" open
   * a dialog.
   */
  'tolva:r20a': {
    view: string;
    roomId?: string;
    messageId?: string;
    /** The tab of the room to open. */
    tab?: string;
    botId?: string;
    /** On a phone, the list of bots was closed for this view. It is shown again afterwards. */
    isFromHome?: boolean;
    threadId?: string;
  };
  'tolva:tma73-open-inbox': undefined;
  'tolva:t21': { view: string; computerId?: string; handoverId?: string; files?: boolean };
  'tolva:report-bug': undefined;
  'tolva:voice-prefill': { provider: string };
  'tolva:r19-toast': string;
  'tolva:r20a-toast': { id: number; text: string; undo?: () => void };

  // The following events act on the open conversation, or open another one.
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

  // The following events belong to the canvas and the split view beside the chat.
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

  // The following events report a change.
  'tolva:bookmarks-seq69': readonly object[];
  'tolva:bot-appearance': { botId: string };
  'tolva:general-prefs': { key: string };
  'tolva:iux-leases-checked': undefined;
  'tolva:iux-shared': string;
  'tolva:mascot-r18': { botId: string } | { pack: string } | { pins: true } | { ui: boolean };
  'tolva:permissions-changed': unknown;
  'tolva:oauth-auto-on-seq64': { id: string; name: string };
  'tolva:seq60-show-main-bot': boolean;
  'tolva:reminder': Reminder;
  'tolva:starter-refresh': undefined;
  'tolva:tma73-state': object;
  'tolva:signed-out': { reason: 'signed-out' | 'other-session' };
}

/** A message that a planned run has left in the chat from which it comes. */
export interface Reminder {
  threadId: string;
  message: Message;
}

interface Artifact {
  artifactTitle: string;
  version?: number;
}

export type PageEventName = keyof PageEvents;

/** The argument is optional if the event can be sent without a detail. */
type Detail<Name extends PageEventName> = undefined extends PageEvents[Name]
  ? [detail?: PageEvents[Name]]
  : [detail: PageEvents[Name]];

/** Any code can send an event, so listeners have to validate the detail. */
type Listener = (detail: unknown, event: CustomEvent) => unknown;

export function emitPageEvent<Name extends PageEventName>(
  name: Name,
  ...[detail]: Detail<Name>
): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Listens to several events until the returned function is called. */
export function onPageEvents(listeners: { [Name in PageEventName]?: Listener }): () => void {
  const end = new AbortController();
  for (const [name, listener] of Object.entries(listeners)) {
    const handleEvent = (event: Event) =>
      listener((event as CustomEvent).detail, event as CustomEvent);
    window.addEventListener(name, handleEvent, { signal: end.signal });
  }
  return () => end.abort();
}

/** Listens to an event until the returned function is called. */
export const onPageEvent = (name: PageEventName, listener: Listener): (() => void) =>
  onPageEvents({ [name]: listener });

/**
 * Clears data of a user from memory when that user signs out, before another user signs in. A new
 * session of the same user keeps the data.
 */
export const onUserSignOut = (clearData: () => void): (() => void) =>
  onPageEvent('tolva:signed-out', (detail) => {
    if (asRecord(detail).reason === 'signed-out') clearData();
  });
