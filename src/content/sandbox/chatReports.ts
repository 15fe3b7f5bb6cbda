import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import type { Store } from '../../engine/store';
import { currentLanguage } from '../../i18n/translate';
import type { CanvasChoice } from './canvasAction';
import { canvasContextSummary, canvasHealText } from './chatTexts';
import { returnHealBudget, takeHealBudget } from './healBudget';
import { createActionLimiter } from './limiters';
import type { PickedElement } from './pickedElement';
import type { SandboxView } from './sandboxView';

interface AppFacts {
  artifactId: string;
  title: string;
  version: number | undefined;
}

interface Surroundings {
  describe: () => AppFacts;
  /** Whether the app's own chat is the open one. No other hears anything of it. */
  isChatOpen: () => boolean;
}

/** Brings into the chat what happens in an app, and hears whether it was really sent. */
export function createChatReports(
  view: Store<SandboxView>,
  { describe, isChatOpen }: Surroundings,
) {
  const isActionAllowed = createActionLimiter();
  let sentTimer = 0;
  /** What the app has offered last while another chat was open. */
  let keptContext: string | null = null;
  /** What the chat was asked to send and has not answered yet. */
  const unanswered = new Set<unknown>();

  const artifact = () => {
    const { title, version } = describe();
    return { artifactTitle: title, ...(version !== undefined && { version }) };
  };

  function showSent(sentLabel: string | null): void {
    window.clearTimeout(sentTimer);
    view.set({ sentLabel });
    if (sentLabel) sentTimer = window.setTimeout(() => view.set({ sentLabel: null }), 4000);
  }

  /** The chat may refuse to send, for instance without a model; then nothing was sent. */
  function hearChat(detail: unknown): void {
    const { ok, kind } = asRecord(detail);
    if (!unanswered.delete(kind) || ok) return;
    if (kind === 'action') showSent(null);
    else {
      returnHealBudget(describe().artifactId);
      view.set({ isHealed: false });
    }
  }

  /** Whether the user's wish has to wait for the app's own chat, which they are told. */
  function isKeptBack(): boolean {
    const isAway = !isChatOpen();
    view.set({ isKeptBack: isAway });
    return isAway;
  }

  function offerContext(context: string): void {
    keptContext = isChatOpen() ? null : context;
    if (keptContext !== null) return;
    const summary = canvasContextSummary(context);
    emitPageEvent('tolva:canvas-context-seq77', {
      context,
      artifactTitle: describe().title,
      summary,
    });
  }

  return {
    offerContext,

    /** Another chat may be open from now on. */
    hearOfChat(): void {
      if (!isChatOpen()) return;
      if (view.get().isKeptBack) view.set({ isKeptBack: false });
      if (keptContext !== null) offerContext(keptContext);
    },

    sendChoice({ label, value }: CanvasChoice): void {
      // What did not go out uses nothing up: the next press may come right after it.
      if (isKeptBack() || !isActionAllowed()) return;
      showSent(label);
      unanswered.add('action');
      emitPageEvent('tolva:canvas-action-seq77', { label, value, ...artifact() });
    },

    tellPicked(picked: PickedElement): void {
      if (isKeptBack()) return;
      emitPageEvent('tolva:canvas-picked-seq78', { picked, ...artifact() });
    },

    /** Asks the bot to repair the app, once for each artifact and tab. */
    requestRepair(): void {
      const { error, isHealed } = view.get();
      if (!error || isHealed || isKeptBack()) return;
      view.set({ isHealed: true });
      const { artifactId, title, version } = describe();
      if (!takeHealBudget(artifactId)) return;
      unanswered.add('heal');
      const text = canvasHealText({ title, version, ...error }, currentLanguage());
      emitPageEvent('tolva:canvas-heal-seq77', { artifactId, text });
    },

    /** Hears the chat's answers until the returned function is called. */
    listen(): () => void {
      const stopHearing = onPageEvent('tolva:canvas-sent-seq77', hearChat);
      return () => {
        stopHearing();
        window.clearTimeout(sentTimer);
      };
    },
  };
}
