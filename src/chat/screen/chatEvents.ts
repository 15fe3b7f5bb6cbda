/*
 * Connects page events and the pending text store to the composer and to sending. Text meant for
 * the user to edit goes into a draft, canvas context and picks are stored per thread, and canvas
 * actions are sent at once where the chat allows it. Handlers read the engine when an event
 * arrives, so they follow the selection. The returned function ends both subscriptions.
 */
import { appendToDraft, focusComposer, setDraft } from '../../composer';
import type { CanvasAction, CanvasContext, CanvasPick } from '../../content/sandbox/chatTexts';
import { emitPageEvent, onPageEvents } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import { pendingChatText } from '../../shell/stores/pendingChatText';
import type { ChatParts } from '../ChatParts';

type Parts = Pick<ChatParts, 'engine' | 'composer' | 'sending'>;

/**
 * Answers the `tolva:` events by which other screens write into the chat. Each acts on the thread
 * that is open when it arrives.
 */
export function listenToChatEvents({ engine, composer, sending }: Parts): () => void {
  // Wraps a handler so that its event is dropped while no thread is selected.
  const inThread = (answer: (detail: unknown, threadId: string) => void) => (detail: unknown) => {
    const threadId = engine.get().selection?.threadId;
    if (threadId) answer(detail, threadId);
  };

  // The writable thread can differ from the open one, so the draft is written under the id
  // returned here; without an id nothing happens.
  const insert = (text: string) => {
    const threadId = openWritableThread(engine);
    if (!threadId) return;
    appendToDraft(composer, threadId, text);
    focusComposer();
  };
  const isReadOnly = () => engine.get().selectedTask?.importedFrom !== undefined;
  const answerCanvas = async (text: string, kind: 'action' | 'heal') => {
    // Decided before insert runs, because opening a writable thread can change the selection that
    // isReadOnly looks at.
    const mayGoOut = !isReadOnly();
    // In another chat than the page's own it is the user who sends it.
    if (!mayGoOut) insert(text);
    // In a read-only chat quickSend is not called and ok is false, while the text waits in a
    // draft.
    const ok = mayGoOut && (await sending.quickSend(text));
    emitPageEvent('tolva:canvas-sent-seq77', { ok, kind });
  };
  const takeWords = () => {
    const { text } = pendingChatText.get();
    if (!text) return;
    // Cleared before the insert, so that a further call of takeWords does not insert the same text
    // twice.
    pendingChatText.set({ text: '' });
    insert(text);
  };
  // Takes text that was left before this listener existed; the subscription covers what comes
  // later.
  takeWords();
  const endWords = pendingChatText.subscribe(takeWords);

  const endEvents = onPageEvents({
    'tolva:suggest-prompt': (text) => {
      if (typeof text !== 'string') return;
      // The selection is read before the writable thread is opened, since the comparison below
      // needs the thread that was open until then.
      const { selection } = engine.get();
      const threadId = openWritableThread(engine);
      if (!threadId) return;
      // What stands in a chat that only now comes into view was not there to be replaced.
      const write = threadId === selection?.threadId ? setDraft : appendToDraft;
      write(composer, threadId, text);
      focusComposer();
    },
    'tolva:composer-insert-seq70': (detail) => {
      const { text } = asRecord(detail);
      if (typeof text === 'string' && text) insert(text);
    },
    'tolva:canvas-context-seq77': inThread((detail, threadId) => {
      // It goes with the next message, and a chat that is only read has none.
      if (!detail || isReadOnly()) return;
      const context = detail as CanvasContext;
      composer.set(({ canvasContexts }) => {
        // The thread's former entry is taken out first, so a detail without context just removes
        // it and other threads keep theirs.
        const { [threadId]: _old, ...others } = canvasContexts;
        return {
          canvasContexts: context.context ? { ...others, [threadId]: context } : others,
        };
      });
    }),
    'tolva:canvas-picked-seq78': inThread((detail) => {
      if (!asRecord(asRecord(detail).picked).tag) return;
      // A pick belongs to the next message, so it is stored under the writable thread and not
      // under the one inThread passes.
      const threadId = openWritableThread(engine);
      if (!threadId) return;
      composer.set(({ pickedElements }) => ({
        pickedElements: { ...pickedElements, [threadId]: detail as CanvasPick },
      }));
    }),
    'tolva:canvas-action-seq77': inThread(async (detail) => {
      if (!asRecord(detail).label) return;
      const { canvasChoiceText } = await import('../../content/sandbox/chatTexts');
      // A page language such as en-GB gives en; whatever does not begin with en gives ru.
      const language = document.documentElement.lang.startsWith('en') ? 'en' : 'ru';
      answerCanvas(canvasChoiceText(detail as CanvasAction, language), 'action');
    }),
    'tolva:canvas-heal-seq77': inThread((detail) => {
      const { text } = asRecord(detail);
      if (typeof text === 'string') answerCanvas(text, 'heal');
    }),
  });
  return () => {
    endWords();
    endEvents();
  };
}
