import { useState } from 'react';
import { openChatFileLink } from '../../chat/media/files/openChatFileLink';
import { inviteToWrite } from '../../composer';
import type { RequestCore } from '../../engine/client/requestCore';
import { engineErrorText } from '../../engine/errorTexts';
import { emitPageEvent, type PageEventName } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { isR18UiOn } from '../../shell/device/useR18Ui';
import { showToast } from '../../shell/kit/ToastHost';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { foundNote } from '../../shell/stores/foundNote';
import type { SearchEntry } from './entries';

/** Beside the list of all files, which stays where this one cannot be shown. */
function showFile(client: RequestCore, entry: SearchEntry): void {
  const { threadId, messageId, filePath: path, rawTitle590: name } = entry;
  if (!threadId || !messageId || !path || !name) return;
  const context = { client, threadId, messageId, attachments: [] };
  openChatFileLink(context, { name, path }).catch((error) => showToast(engineErrorText(error)));
}

export interface OpeningProps {
  onClose: () => void;
  /** Resolves to whether the entry could be opened. */
  onSelect: (entry: SearchEntry) => Promise<boolean>;
  onOpenSetting: (tab: string) => void;
}

/** Opens one row at a time: a command and a setting at once, a place once the engine has found it. */
export function useOpening({ onClose, onSelect, onOpenSetting }: OpeningProps) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const [openingId, setOpeningId] = useState<string | null>(null);
  const [openError, setOpenError] = useState('');
  /** A chat from the archive that was pressed: it comes back once it is pressed again. */
  const [putAway, setPutAway] = useState<SearchEntry | null>(null);
  const forget = () => {
    setOpenError('');
    setPutAway(null);
  };

  const open = async (entry: SearchEntry, showMore: () => Promise<void>) => {
    if (openingId !== null) return;
    const isAsked = entry.id === putAway?.id;
    forget();
    const { command590, place } = entry;
    if (command590 || place) {
      onClose();
      // Nobody else answers it.
      if (command590 === 'tolva:find-in-chat-590') callbacks.onShowChat();
      setTimeout(() => {
        if (place) return place.open(callbacks);
        emitPageEvent(command590 as PageEventName);
        showFile(engine.api, entry);
      });
      return;
    }
    if (entry.type === 'setting') return onOpenSetting(entry.settingTab ?? 'general');
    // There it can be brought back. The classic settings show the archive on their first page.
    if (entry.isArchived) return onOpenSetting(isR18UiOn() ? 'archive676' : 'general');
    if (entry.isPutAway) setPutAway(entry);
    if (entry.isPutAway && !isAsked) return;
    setOpeningId(entry.id);
    try {
      if (entry.type === 'more') return await showMore();
      if (await onSelect(entry)) {
        onClose();
        if (entry.type === 'skill') return onOpenSetting('skills');
        const { botId, memoryPath } = entry;
        if (memoryPath) {
          foundNote.set({ note: { botId, path: memoryPath } });
          emitPageEvent('tolva:open-memory-590');
          return;
        }
        // The thread may have been open before, and then nothing else leads to its field.
        inviteToWrite();
        return;
      }
      setOpenError(
        t(
          'Не удалось открыть результат. Обновите список ботов и попробуйте ещё раз; запрос сохранён.',
        ),
      );
    } catch (error) {
      setOpenError(engineErrorText(error));
    } finally {
      setOpeningId(null);
    }
  };
  return { openingId, openError, putAway, open, forget };
}
