import type { ApiClient } from '../../engine/endpoints/callFeatureApi';
import { controlScreen } from '../../engine/endpoints/screens';
import { createStore } from '../../engine/store';

/**
 * Whether the user controls the screen of a bot, by bot id. Kept outside the tab, because the
 * user may open another bot meanwhile.
 */
export const controlledScreens = createStore<Record<string, boolean>>({});

export async function changeScreenControl(
  client: ApiClient,
  botId: string,
  action: 'take' | 'release',
): Promise<void> {
  controlledScreens.set({ [botId]: await controlScreen(client, botId, action) });
}
