import { appendToDraft, focusComposer, setDraft } from '../../composer';
import type { CanvasAction, CanvasContext, CanvasPick } from '../../content/sandbox/chatTexts';
import { emitPageEvent, onPageEvents } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import { pendingChatText } from '../../shell/stores/pendingChatText';
import type { ChatParts } from '../ChatParts';

type Parts = Pick<ChatParts, 'engine' | 'composer' | 'sending'>;

/**
 * Handles the `tolva:` page events with which other screens write into the chat. Each event
 * applies to the thread that is open when it arrives.
 */
export function listenToChatEvents({ engine, composer, sending }: Parts): () => void {
  const withThread =
    (handler: (detail: unknown, threadId: string) => void) => (detail: unknown) => {
      const threadId = engine.get().selection?.threadId;
      if (threadId) handler(detail, threadId);
    };

  const insert = (text: string) => {
    const threadId = openWritableThread(engine);
    if (!threadId) return;
    appendToDraft(composer, threadId, text);
    focusComposer();
  };
  const isReadOnly = () => engine.get().selectedTask?.importedFrom !== undefined;
  const sendCanvasText = async (text: string, kind: 'action' | 'heal') => {
    const canSend = !isReadOnly();
    // A read-only chat cannot receive the text. It is inserted into a draft of another thread,
    // where the user can send it.
    if (!canSend) insert(text);
    const ok = canSend && (await sending.quickSend(text));
    emitPageEvent('tolva:canvas-sent-seq77', { ok, kind });
  };
  const insertPendingText = () => {
    const { text } = pendingChatText.get();
    if (!text) return;
    pendingChatText.set({ text: '' });
    insert(text);
  };
  insertPendingText();
  const unsubscribePendingText = pendingChatText.subscribe(insertPendingText);

  const unsubscribeEvents = onPageEvents({
    'tolva:suggest-prompt': (text) => {
      if (typeof text !== 'string') return;
      const { selection } = engine.get();
      const threadId = openWritableThread(engine);
      if (!threadId) return;
      // If the text has to go to another thread, the user cannot see the draft there yet. The
      // text is then appended instead of replacing the draft.
      const write = threadId === selection?.threadId ? setDraft : appendToDraft;
      write(composer, threadId, text);
      focusComposer();
    },
    'tolva:composer-insert-seq70': (detail) => {
      const { text } = asRecord(detail);
      if (typeof text === 'string' && text) insert(text);
    },
    'tolva:canvas-context-seq77': withThread((detail, threadId) => {
      // The canvas context is sent with the next message. A read-only chat has none.
      if (!detail || isReadOnly()) return;
      const context = detail as CanvasContext;
      composer.set(({ canvasContexts }) => {
        const { [threadId]: _old, ...others } = canvasContexts;
        return {
          canvasContexts: context.context ? { ...others, [threadId]: context } : others,
        };
      });
    }),
    'tolva:canvas-picked-seq78': withThread((detail) => {
      if (!asRecord(asRecord(detail).picked).tag) return;
      const threadId = openWritableThread(engine);
      if (!threadId) return;
      composer.set(({ pickedElements }) => ({
        pickedElements: { ...pickedElements, [threadId]: detail as CanvasPick },
      }));
    }),
    'tolva:canvas-action-seq77': withThread(async (detail) => {
      if (!asRecord(detail).label) return;
      const { canvasChoiceText } = await import('../../content/sandbox/chatTexts');
      const language = document.documentElement.lang.startsWith('en') ? 'en' : 'ru';
      sendCanvasText(canvasChoiceText(detail as CanvasAction, language), 'action');
    }),
    'tolva:canvas-heal-seq77': withThread((detail) => {
      const { text } = asRecord(detail);
      if (typeof text === 'string') sendCanvasText(text, 'heal');
    }),
  });
  return () => {
    unsubscribePendingText();
    unsubscribeEvents();
  };
}
