import { appendToDraft, focusComposer, setDraft } from '../../composer';
import type { CanvasAction, CanvasContext, CanvasPick } from '../../content/sandbox/chatTexts';
import { asRecord } from '../../engine/records/coerce';
import type { ChatParts } from '../ChatParts';

type Parts = Pick<ChatParts, 'engine' | 'composer' | 'sending'>;

/**
 * Answers the `tolva:` events by which other screens write into the chat. Each acts on the thread
 * that is open when it arrives.
 */
export function listenToChatEvents({ engine, composer, sending }: Parts): () => void {
  const answerCanvas = async (text: string, kind: 'action' | 'heal') => {
    const ok = await sending.quickSend(text);
    window.dispatchEvent(new CustomEvent('tolva:canvas-sent-seq77', { detail: { ok, kind } }));
  };

  const answers: Record<string, (detail: unknown, threadId: string) => void> = {
    'tolva:suggest-prompt': (text, threadId) => {
      if (typeof text !== 'string') return;
      setDraft(composer, threadId, text);
      focusComposer();
    },
    'tolva:composer-insert-seq70': (detail, threadId) => {
      const { text } = asRecord(detail);
      if (typeof text !== 'string' || !text) return;
      appendToDraft(composer, threadId, text);
      focusComposer();
    },
    'tolva:canvas-context-seq77': (detail, threadId) => {
      if (!detail) return;
      const context = detail as CanvasContext;
      composer.set(({ canvasContexts }) => {
        const { [threadId]: _old, ...others } = canvasContexts;
        return {
          canvasContexts: context.context ? { ...others, [threadId]: context } : others,
        };
      });
    },
    'tolva:canvas-picked-seq78': (detail, threadId) => {
      if (!asRecord(asRecord(detail).picked).tag) return;
      composer.set(({ pickedElements }) => ({
        pickedElements: { ...pickedElements, [threadId]: detail as CanvasPick },
      }));
    },
    'tolva:canvas-action-seq77': async (detail) => {
      if (!asRecord(detail).label) return;
      const { canvasChoiceText } = await import('../../content/sandbox/chatTexts');
      const language = document.documentElement.lang.startsWith('en') ? 'en' : 'ru';
      answerCanvas(canvasChoiceText(detail as CanvasAction, language), 'action');
    },
    'tolva:canvas-heal-seq77': (detail) => {
      const { text } = asRecord(detail);
      if (typeof text === 'string') answerCanvas(text, 'heal');
    },
  };

  const stops = Object.entries(answers).map(([name, answer]) => {
    const listener = (event: Event) => {
      const threadId = engine.get().selection?.threadId;
      if (threadId) answer((event as CustomEvent).detail, threadId);
    };
    window.addEventListener(name, listener);
    return () => window.removeEventListener(name, listener);
  });
  return () => {
    for (const stop of stops) stop();
  };
}
