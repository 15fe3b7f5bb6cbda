import { useState } from 'react';
import { openChatFileLink } from '../../chat/media/files/openChatFileLink';
import { focusComposerOnDesktop } from '../../composer';
import type { RequestCore } from '../../engine/client/requestCore';
import { engineErrorText } from '../../engine/errorTexts';
import { emitPageEvent, type PageEventName } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { isR18UiOn } from '../../shell/device/useR18Ui';
import { showToast } from '../../shell/kit/ToastHost';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { foundNote } from '../../shell/stores/foundNote';
import type { SearchEntry } from './searchEntries';

/** Shows the file in addition to the file list, which stays open if the file cannot be shown. */
function showFile(client: RequestCore, entry: SearchEntry): void {
  const { threadId, messageId, filePath: path, rawTitle590: name } = entry;
  if (!threadId || !messageId || !path || !name) return;
  const context = { client, threadId, messageId, attachments: [] };
  openChatFileLink(context, { name, path }).catch((error) => showToast(engineErrorText(error)));
}

export interface OpenEntryProps {
  onClose: () => void;
  /** Resolves to false if the entry could not be opened. */
  onSelect: (entry: SearchEntry) => Promise<boolean>;
  onOpenSetting: (tab: string) => void;
}

/**
 * Opens one entry at a time. Commands and settings open immediately, chats after the engine has
 * found them.
 */
export function useOpenEntry({ onClose, onSelect, onOpenSetting }: OpenEntryProps) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const [openingId, setOpeningId] = useState<string | null>(null);
  const [openError, setOpenError] = useState('');
  /** An archived chat that was selected. Selecting it again restores it. */
  const [archivedEntry, setArchivedEntry] = useState<SearchEntry | null>(null);
  const forget = () => {
    setOpenError('');
    setArchivedEntry(null);
  };

  const open = async (entry: SearchEntry, showMore: () => Promise<void>) => {
    if (openingId !== null) return;
    const isConfirmed = entry.id === archivedEntry?.id;
    forget();
    const { command590, place } = entry;
    if (command590 || place) {
      onClose();
      // Shows the chat first, because only the chat can run the command "Find in chat".
      if (command590 === 'tolva:find-in-chat-590') callbacks.onShowChat();
      setTimeout(() => {
        if (place) return place.open(callbacks);
        emitPageEvent(command590 as PageEventName);
        showFile(engine.api, entry);
      });
      return;
    }
    if (entry.type === 'setting') return onOpenSetting(entry.settingTab ?? 'general');
    // Opens the list of archived bots, where the bot can be restored. In the classic settings it
    // is part of the `general` tab.
    if (entry.isArchived) return onOpenSetting(isR18UiOn() ? 'archive676' : 'general');
    if (entry.isPutAway) setArchivedEntry(entry);
    if (entry.isPutAway && !isConfirmed) return;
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
        // Focuses the message field, because nothing else does so if the thread was already open.
        focusComposerOnDesktop();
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
  return { openingId, openError, archivedEntry, open, forget };
}
