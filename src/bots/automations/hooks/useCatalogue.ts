import { useEffect, useState } from 'react';
import {
  type AppEventCatalogue,
  getAppTriggerEvents,
} from '../../../engine/endpoints/appTriggerEvents';
import { offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { automationErrorText } from '../automationErrorText';

/** What can wake a bot: asked for once, when somebody wants to choose. */
export function useCatalogue(botId: string, isWanted: boolean): AppEventCatalogue | null {
  const { api } = useWorkspace().engine;
  const [catalogue, setCatalogue] = useState<AppEventCatalogue | null>(null);
  const isDue = isWanted && catalogue === null && botId !== '';
  useEffect(() => {
    if (!isDue) return;
    let isOver = false;
    void offlineAsFailure(getAppTriggerEvents(api, botId)).then((result) => {
      if (isOver) return;
      if (result.ok) return setCatalogue(result.value);
      const { status, error } = result;
      const unavailable = status === 0 ? automationErrorText(status, error) : error;
      setCatalogue({ events: [], unavailable, notConnected: [] });
    });
    return () => {
      isOver = true;
    };
  }, [api, botId, isDue]);
  return catalogue;
}
