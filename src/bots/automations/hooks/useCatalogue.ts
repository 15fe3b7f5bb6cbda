import { useEffect, useState } from 'react';
import {
  type AppEventCatalogue,
  getAppTriggerEvents,
} from '../../../engine/endpoints/appTriggerEvents';
import { offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { automationErrorText } from '../automationErrorText';

/** Changes when an app is connected, which the window over this screen may do. */
function useConnectedApps(): string {
  const { workspaceStore } = useWorkspace();
  return useStore(workspaceStore, ({ email, github }) =>
    [email?.accounts.length ?? 0, github?.connected ?? false].join(),
  );
}

interface Answer {
  catalogue: AppEventCatalogue;
  /** What was connected when it came; null for a failure, which the next opening asks anew. */
  connected: string | null;
}

/** What can wake a bot: asked for when somebody wants to choose, and again once there is more. */
export function useCatalogue(botId: string, isWanted: boolean): AppEventCatalogue | null {
  const { api } = useWorkspace().engine;
  const apps = useConnectedApps();
  const connected = `${botId} ${apps}`;
  const [answer, setAnswer] = useState<Answer | null>(null);
  const isDue = isWanted && botId !== '' && answer?.connected !== connected;
  useEffect(() => {
    if (!isDue) return;
    let isOver = false;
    void offlineAsFailure(getAppTriggerEvents(api, botId)).then((result) => {
      if (isOver) return;
      if (result.ok) return setAnswer({ catalogue: result.value, connected });
      const { status, error } = result;
      const unavailable = status === 0 ? automationErrorText(status, error) : error;
      setAnswer({ catalogue: { events: [], unavailable, notConnected: [] }, connected: null });
    });
    return () => {
      isOver = true;
    };
  }, [api, botId, isDue, connected]);
  return answer?.catalogue ?? null;
}
