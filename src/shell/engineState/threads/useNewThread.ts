import { createThread } from '../../../engine/endpoints/threads';
import { useAction } from '../../kit/useAction';
import type { EngineState } from '../types';

/** Creates one thread at a time, and opens it once the bot list contains it. */
export function useNewThread(engine: EngineState, onCreated: () => void) {
  const { running, run, error, setError } = useAction();
  const create = (botId: string, title: string) =>
    run(botId, async () => {
      const { selection } = engine.get();
      const threadId = await createThread(engine.api, botId, title);
      if (!threadId) throw new Error('The engine returned no thread id');
      await engine.refreshAll();
      // Does not leave a chat that the user has opened meanwhile.
      if (engine.get().selection?.threadId !== selection?.threadId) return;
      engine.selectThread(botId, threadId);
      onCreated();
    });
  return { create, isBusy: running !== null, error, clearError: () => setError(null) };
}
