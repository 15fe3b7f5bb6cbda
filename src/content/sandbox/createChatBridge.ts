import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import type { Store } from '../../engine/store';
import { currentLanguage } from '../../i18n/translate';
import type { CanvasChoice } from './canvasAction';
import { canvasContextSummary, canvasHealText } from './chatTexts';
import { restoreHealBudget, takeHealBudget } from './fixRequests';
import type { PickedElement } from './pickedElement';
import { createActionLimiter } from './rateLimiters';
import type { SandboxView } from './sandboxView';

interface AppInfo {
  artifactId: string;
  title: string;
  version: number | undefined;
}

interface ChatBridgeOptions {
  getAppInfo: () => AppInfo;
  /** Whether the app's own chat is open. Other chats must not receive its messages. */
  isChatOpen: () => boolean;
}

/** Sends the actions, context and errors of an app to its chat. */
export function createChatBridge(
  view: Store<SandboxView>,
  { getAppInfo, isChatOpen }: ChatBridgeOptions,
) {
  const isActionAllowed = createActionLimiter();
  let sentTimer = 0;
  /** The latest context that the app has offered while another chat was open. */
  let pendingContext: string | null = null;
  /** The kinds of messages whose send result has not arrived yet. */
  const pendingMessages = new Set<unknown>();

  const getArtifactInfo = () => {
    const { title, version } = getAppInfo();
    return { artifactTitle: title, ...(version !== undefined && { version }) };
  };

  function showSentLabel(sentLabel: string | null): void {
    window.clearTimeout(sentTimer);
    view.set({ sentLabel });
    if (sentLabel) sentTimer = window.setTimeout(() => view.set({ sentLabel: null }), 4000);
  }

  /**
   * If the chat could not send a message of the app, for example because no model is connected,
   * the app no longer shows it as sent.
   */
  function handleSendResult(detail: unknown): void {
    const { ok, kind } = asRecord(detail);
    if (!pendingMessages.delete(kind) || ok) return;
    if (kind === 'action') showSentLabel(null);
    else {
      restoreHealBudget(getAppInfo().artifactId);
      view.set({ isFixRequested: false });
    }
  }

  /** Whether another chat is open. If so, the app shows a notice and the action is not sent. */
  function isBlockedByOtherChat(): boolean {
    const isBlocked = !isChatOpen();
    view.set({ isBlockedByOtherChat: isBlocked });
    return isBlocked;
  }

  function offerContext(context: string): void {
    pendingContext = isChatOpen() ? null : context;
    if (pendingContext !== null) return;
    const summary = canvasContextSummary(context);
    emitPageEvent('tolva:canvas-context-seq77', {
      context,
      artifactTitle: getAppInfo().title,
      summary,
    });
  }

  return {
    offerContext,

    /** Called when another chat may have been opened. */
    handleChatChange(): void {
      if (!isChatOpen()) return;
      if (view.get().isBlockedByOtherChat) view.set({ isBlockedByOtherChat: false });
      if (pendingContext !== null) offerContext(pendingContext);
    },

    sendChoice({ label, value }: CanvasChoice): void {
      // An action that was not sent does not count towards the rate limit, so the user can try
      // again at once.
      if (isBlockedByOtherChat() || !isActionAllowed()) return;
      showSentLabel(label);
      pendingMessages.add('action');
      emitPageEvent('tolva:canvas-action-seq77', { label, value, ...getArtifactInfo() });
    },

    /** Returns whether the chat has received the element. */
    sendPickedElement(picked: PickedElement): boolean {
      if (isBlockedByOtherChat()) return false;
      emitPageEvent('tolva:canvas-picked-seq78', { picked, ...getArtifactInfo() });
      return true;
    },

    /** Asks the bot to fix the app. Allowed once per artifact and browser tab. */
    requestRepair(): void {
      const { error, isFixRequested } = view.get();
      if (!error || isFixRequested || isBlockedByOtherChat()) return;
      view.set({ isFixRequested: true });
      const { artifactId, title, version } = getAppInfo();
      if (!takeHealBudget(artifactId)) return;
      pendingMessages.add('heal');
      const text = canvasHealText({ title, version, ...error }, currentLanguage());
      emitPageEvent('tolva:canvas-heal-seq77', { artifactId, text });
    },

    /**
     * Listens for the chat's reports on whether the messages were sent. Returns a function that
     * stops listening.
     */
    listen(): () => void {
      const stopListening = onPageEvent('tolva:canvas-sent-seq77', handleSendResult);
      return () => {
        stopListening();
        window.clearTimeout(sentTimer);
      };
    },
  };
}
