/*
 * Wraps the engine's thread creation with a busy flag and an error text. `create` catches a failed
 * request or refresh itself, so its callers read the failure from `error` instead of handling a
 * rejection.
 */
import { useRef, useState } from 'react';
import { engineErrorText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../engineState/types';

/** Creates threads one at a time and opens each once the list of bots holds it. */
export function useNewThread(engine: EngineState, onCreated: () => void) {
  // A second call before the next render would still see the old `isBusy`. The ref changes at once
  // and stops it.
  const isRunning = useRef(false);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function create(botId: string): Promise<void> {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsBusy(true);
    setError(null);
    try {
      const threadId = await engine.api.createThread(botId, translate('Новый диалог'));
      if (!threadId) throw new Error('The engine named no thread');
      await engine.refreshAll();
      engine.selectThread(botId, threadId);
      onCreated();
    } catch (failure) {
      setError(engineErrorText(failure));
    } finally {
      isRunning.current = false;
      setIsBusy(false);
    }
  }
  return { create, isBusy, error, clearError: () => setError(null) };
}
