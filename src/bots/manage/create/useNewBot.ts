import { type FormEvent, useEffect, useState } from 'react';
import type { BotAppearance } from '../../../engine/botAppearance';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { getFaceIndex, mascotColor } from '../../avatar/looks/catalogue';
import type { MascotLook } from '../../avatar/looks/defaultLook';
import { saveMascotLook } from '../../avatar/looks/lookStore';

export interface NewBotFields {
  name: string;
  role: string;
  description: string;
  presetId: string;
}

/** Returns the eye that the classic interface shows for a look. */
export const toAppearance = ({ face, color }: MascotLook): BotAppearance => ({
  family: mascotColor(color).family,
  variant: getFaceIndex(face),
});

/** What the user has entered before switching to the classic form. */
export interface NewBotDraft {
  fields: NewBotFields;
  look: MascotLook;
}

const emptyFields: NewBotFields = { name: '', role: '', description: '', presetId: '' };

/** The fields and the submit action that all forms for a new bot share. */
export function useNewBot(onClose: () => void, initialFields: Partial<NewBotFields> = {}) {
  const { t } = useI18n();
  const { engine, settingsStore, workspaceStore } = useWorkspace();
  const [fields, setFields] = useState<NewBotFields>({ ...emptyFields, ...initialFields });
  const { name, role, description, presetId } = fields;
  const { running, run, error } = useAction();
  const isBusy = running !== null;
  const isNamed = name.trim() !== '';

  useEffect(() => {
    void workspaceStore.loadPresets();
  }, [workspaceStore]);

  const saveLook = (id: string, look: MascotLook) => {
    if (saveMascotLook(id, look)) return;
    engine.setNotice(
      t('Облик не сохранён: в хранилище браузера нет места. Выберите картинку поменьше.'),
    );
  };

  /** Creates the bot and opens its main thread. Without a look, the bot keeps its default face. */
  function create(event: FormEvent, appearance: BotAppearance, look?: MascotLook) {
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
      if (id !== null && look) saveLook(id, look);
      const newBot = engine.get().bots.find((bot) => bot.id === id);
      if (newBot) engine.selectThread(newBot.id, getMainThreadId(newBot));
      onClose();
    });
  }

  return {
    ...fields,
    fields,
    change: (changedFields: Partial<NewBotFields>) =>
      setFields((current) => ({ ...current, ...changedFields })),
    isBusy,
    isNamed,
    error,
    create,
    /** A running request cannot be cancelled, so the form stays open. */
    close() {
      if (!isBusy) onClose();
    },
  };
}
