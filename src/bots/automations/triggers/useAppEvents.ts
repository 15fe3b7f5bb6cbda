import { useEffect, useState } from 'react';
import {
  type AppEventCatalogue,
  getAppTriggerEvents,
} from '../../../engine/endpoints/appTriggerEvents';
import { offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { automationErrorText } from '../automationErrorText';

/**
 * Returns a key that changes when the user connects an app. The apps dialog can be open above
 * this screen.
 */
function useConnectedAppsKey(): string {
  const { workspaceStore } = useWorkspace();
  return useStore(workspaceStore, ({ email, github }) =>
    [email?.accounts.length ?? 0, github?.connected ?? false].join(),
  );
}

interface LoadedCatalogue {
  catalogue: AppEventCatalogue;
  /**
   * The bot and apps that the catalogue was loaded for. Null after an error, so that the form
   * loads it again when it next opens.
   */
  connectionKey: string | null;
}

/**
 * Loads the events that can start the bot. It loads them when the form opens, and again after the
 * user has connected an app.
 */
export function useAppEvents(botId: string, isEnabled: boolean): AppEventCatalogue | null {
  const { api } = useWorkspace().engine;
  const appsKey = useConnectedAppsKey();
  const connectionKey = `${botId} ${appsKey}`;
  const [loaded, setLoaded] = useState<LoadedCatalogue | null>(null);
  const shouldLoad = isEnabled && botId !== '' && loaded?.connectionKey !== connectionKey;
  useEffect(() => {
    if (!shouldLoad) return;
    let isCancelled = false;
    void offlineAsFailure(getAppTriggerEvents(api, botId)).then((result) => {
      if (isCancelled) return;
      if (result.ok) return setLoaded({ catalogue: result.value, connectionKey });
      const { status, error } = result;
      const unavailable = status === 0 ? automationErrorText(status, error) : error;
      setLoaded({ catalogue: { events: [], unavailable, notConnected: [] }, connectionKey: null });
    });
    return () => {
      isCancelled = true;
    };
  }, [api, botId, shouldLoad, connectionKey]);
  return loaded?.catalogue ?? null;
}
