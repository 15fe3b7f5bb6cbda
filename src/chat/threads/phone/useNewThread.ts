/*
 * Runs the steps from a press to an open thread: create, refresh, select, then tell the caller. A
 * failure at any step skips the rest and ends up as text in error.
 */
import { useRef, useState } from 'react';
import { engineErrorText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';

/** Creates a thread of a bot and opens it. A second press while it runs creates nothing. */
export function useNewThread(engine: EngineState, botId: string, onOpened: () => void) {
  // A ref changes at once, whereas the state is seen only after the next render; two quick presses
  // would both pass a check of isCreating.
  const runs = useRef(false);
  const [isCreating, setIsCreating] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function create(): Promise<void> {
    if (runs.current) return;
    runs.current = true;
    setIsCreating(true);
    setError(null);
    try {
      const threadId = await engine.api.createThread(botId, translate('Новый чат'));
      if (!threadId) throw new Error('The engine named no thread.');
      // The refresh comes first so that the engine's state can know the new thread when it is
      // selected.
      await engine.refreshAll();
      engine.selectThread(botId, threadId);
      onOpened();
    } catch (failure) {
      setError(engineErrorText(failure));
    } finally {
      runs.current = false;
      setIsCreating(false);
    }
  }
  return { create, isCreating, error };
}
