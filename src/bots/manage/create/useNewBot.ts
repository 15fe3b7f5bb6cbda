import { type FormEvent, useEffect, useState } from 'react';
import type { BotAppearance } from '../../../engine/botLook';
import { mainThreadOf } from '../../../shell/engineState/threads/bots';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

interface Start {
  role?: string;
  presetId?: string;
}

/** What every form for a new bot asks for, and the way from there into the bot's chat. */
export function useNewBot(onClose: () => void, start: Start = {}) {
  const { engine, settingsStore, workspaceStore } = useWorkspace();
  const [name, setName] = useState('');
  const [role, setRole] = useState(start.role ?? '');
  const [description, setDescription] = useState('');
  const [wanted, setPresetId] = useState(start.presetId ?? '');
  // They may come only after the form.
  const isKnown = useStore(workspaceStore, ({ presets }) =>
    presets.some(({ id }) => id === wanted),
  );
  const presetId = isKnown ? wanted : '';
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
      const bot = engine.get().bots.find((one) => one.id === id);
      if (bot) engine.selectThread(bot.id, mainThreadOf(bot));
      onClose();
    });
  }

  return {
    ...{ name, setName, role, setRole, description, setDescription, presetId, setPresetId },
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
