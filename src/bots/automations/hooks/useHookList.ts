/*
 * Loads a list through read and runs changes that load it again once they succeed. Both paths pass
 * through offlineAsFailure and set the one message that the caller shows. The read function must
 * keep its identity between renders, because reload depends on it and the effect reads again
 * whenever it changes.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { ApiFailure, ApiResult } from '../../../engine/callApi';
import { type ApiClient, offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { AutomationStatus } from '../AutomationStatusMessage';
import { automationErrorText } from '../automationErrorText';

const explain = ({ status, error }: ApiFailure): string => automationErrorText(status, error);

/** A list of the engine that is read anew after every change, and how the last step went. */
export function useHookList<Entry>(
  read: (client: ApiClient) => Promise<ApiResult<readonly Entry[]>>,
) {
  const { api } = useWorkspace().engine;
  const [entries, setEntries] = useState<readonly Entry[] | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const [message, setMessage] = useState<AutomationStatus | null>(null);
  // The number of the latest reading. It is a ref so that raising it causes no render and a
  // waiting reload sees the current number.
  const readings = useRef(0);

  const reload = useCallback(async () => {
    readings.current += 1;
    const reading = readings.current;
    const result = await offlineAsFailure(read(api));
    // An answer that was overtaken tells of an earlier state.
    if (reading !== readings.current) return;
    setFailed(!result.ok);
    if (result.ok) setEntries(result.value);
    else setMessage({ tone: 'danger', text: explain(result) });
  }, [api, read]);
  useEffect(() => void reload(), [reload]);

  // After a failed first reading entries is still null, so isLoading and isEmpty are both false
  // and the message alone tells what happened.
  return {
    /** What was read last stays when a later reading fails. */
    entries: entries ?? [],
    isLoading: entries === null && !hasFailed,
    isEmpty: entries?.length === 0,
    message,
    clearMessage: () => setMessage(null),
    async run<Value>(
      call: Promise<ApiResult<Value>>,
      success: string,
      explainFailure = explain,
    ): Promise<ApiResult<Value>> {
      const result = await offlineAsFailure(call);
      setMessage(
        result.ok
          ? { tone: 'success', text: success }
          : { tone: 'danger', text: explainFailure(result) },
      );
      // Not awaited: the caller gets its result while entries may still hold the earlier list.
      if (result.ok) void reload();
      return result;
    },
  };
}

export type HookList<Entry> = ReturnType<typeof useHookList<Entry>>;
