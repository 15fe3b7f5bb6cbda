/*
 * Keeps the entries, the load state and one shared message for a section of triggers. Loading
 * starts on mount and again whenever the client or the load function changes. Actions pass through
 * run, which waits for the request, sets the message and starts a reload on success. A failed
 * reload writes to the same message, so it can replace the text of the action before it.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { ApiFailure, ApiResult } from '../../../engine/callApi';
import { type ApiClient, offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { AutomationStatus } from '../AutomationStatusMessage';
import { automationErrorText } from '../automationErrorText';

const describeError = ({ status, error }: ApiFailure): string => automationErrorText(status, error);

/**
 * Loads a list of webhooks or app triggers, reloads it after every change, and holds the message
 * about the last action.
 */
export function useTriggerList<Entry>(
  load: (client: ApiClient) => Promise<ApiResult<readonly Entry[]>>,
) {
  const { api } = useWorkspace().engine;
  const [entries, setEntries] = useState<readonly Entry[] | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const [message, setMessage] = useState<AutomationStatus | null>(null);
  // Number of the newest request. It is a ref so that a running reload reads the current value and
  // a change causes no render.
  const requestCount = useRef(0);

  const reload = useCallback(async () => {
    requestCount.current += 1;
    const requestNumber = requestCount.current;
    const result = await offlineAsFailure(load(api));
    // Ignores a response that a newer request has made outdated.
    if (requestNumber !== requestCount.current) return;
    setFailed(!result.ok);
    if (result.ok) setEntries(result.value);
    else setMessage({ tone: 'danger', text: describeError(result) });
  }, [api, load]);
  // Pass a load function with a stable identity, such as a module-level one. An inline function
  // would be new on each render, and so would start a reload after each state change without end.
  useEffect(() => void reload(), [reload]);

  return {
    /** The last loaded entries stay when a reload fails. */
    entries: entries ?? [],
    isLoaded: entries !== null,
    isLoading: entries === null && !hasFailed,
    isEmpty: entries?.length === 0,
    message,
    clearMessage: () => setMessage(null),
    async run<Value>(
      call: Promise<ApiResult<Value>>,
      success: string,
      formatError = describeError,
    ): Promise<ApiResult<Value>> {
      const result = await offlineAsFailure(call);
      setMessage(
        result.ok
          ? { tone: 'success', text: success }
          : { tone: 'danger', text: formatError(result) },
      );
      // The reload is not awaited, so callers get their result while the entries can still be the
      // old ones.
      if (result.ok) void reload();
      return result;
    },
  };
}

export type TriggerList<Entry> = ReturnType<typeof useTriggerList<Entry>>;
