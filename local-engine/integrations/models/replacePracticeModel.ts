import type { Workspace } from '../../context';
import type { ModelSelection } from '../../wire';
import { changeBot, listBots } from '../../workspaces/bots/bots';
import { updateWelcomeMessages } from '../../workspaces/seed/updateWelcomeMessages';
import { removeThreadSetting } from '../../workspaces/threads/threads';
import { practiceInstance } from './practice';
import { defaultModelOf, listReadyProviders, saveProvider } from './providers';

const { instanceId: practiceId } = practiceInstance;

/** Returns the default model of the first provider that works. */
export function findConnectedModel(w: Workspace): ModelSelection | undefined {
  const [first] = listReadyProviders(w);
  return first && { instanceId: first.id, model: defaultModelOf(first) };
}

/**
 * Moves all bots from the practice model to the first model that the user connects. A bot that
 * selects the practice model later keeps it.
 */
export function replacePracticeModel(w: Workspace): void {
  const ready = listReadyProviders(w);
  const newlyReady = ready.filter(({ wasReady }) => !wasReady);
  if (newlyReady.length === 0) return;
  const modelSelection = findConnectedModel(w);
  w.db.transaction(() => {
    for (const { id } of newlyReady) saveProvider(w, id, { wasReady: true });
    if (newlyReady.length < ready.length || !modelSelection) return;
    removeThreadSetting(
      w,
      'modelSelection',
      ({ settings }) => settings.modelSelection?.instanceId === practiceId,
    );
    for (const { id, settings } of listBots(w)) {
      if (settings.modelSelection.instanceId === practiceId) changeBot(w, id, { modelSelection });
    }
    updateWelcomeMessages(w);
  });
}
