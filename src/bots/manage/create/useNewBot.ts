import { type FormEvent, useEffect } from 'react';
import type { BotAppearance } from '../../../engine/botLook';
import { mainThreadOf } from '../../../shell/engineState/threads/bots';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { dropNewBotDraft, newBotDraft } from './newBotDraft';

/** What every form for a new bot asks for, and the way from there into the bot's chat. */
export function useNewBot(onClose: () => void) {
  const { engine, settingsStore, workspaceStore } = useWorkspace();
  const draft = useStore(newBotDraft, (all) => all);
  const { name, role, description } = draft;
  // They may come only after the form.
  const isKnown = useStore(workspaceStore, ({ presets }) =>
    presets.some(({ id }) => id === draft.presetId),
  );
  const presetId = isKnown ? draft.presetId : '';
  const { running, run, error } = useAction();
  const isBusy = running !== null;
  const isNamed = name.trim() !== '';

  useEffect(() => {
    void workspaceStore.loadPresets();
  }, [workspaceStore]);

  /** `onMade` hears the id as soon as the bot is there, before its chat opens. */
  function create(event: FormEvent, appearance: BotAppearance, onMade?: (id: string) => void) {
    event.preventDefault();
    if (!isNamed) return;
    run('create', async () => {
      const { id } = await settingsStore.createBot({
        name: name.trim(),
        title: role.trim() || name.trim(),
        description: description.trim(),
        appearance,
        ...(presetId && { presetId }),
      });
      if (id !== null) onMade?.(id);
      dropNewBotDraft();
      const bot = engine.get().bots.find((one) => one.id === id);
      if (bot) engine.selectThread(bot.id, mainThreadOf(bot));
      onClose();
    });
  }

  return {
    ...{ name, role, description, presetId },
    change: newBotDraft.set,
    isBusy,
    isNamed,
    error,
    create,
    /** A request on its way cannot be taken back. */
    close() {
      if (!isBusy) onClose();
    },
  };
}
