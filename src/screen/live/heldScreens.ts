import type { ApiClient } from '../../engine/endpoints/callFeatureApi';
import { controlScreen } from '../../engine/endpoints/screens';
import { createStore } from '../../engine/store';

/** The bots whose computer the user steers, by their ids. Another bot may be open by now. */
export const heldScreens = createStore<Record<string, boolean>>({});

export async function steerScreen(
  client: ApiClient,
  botId: string,
  action: 'take' | 'release',
): Promise<void> {
  heldScreens.set({ [botId]: await controlScreen(client, botId, action) });
}
