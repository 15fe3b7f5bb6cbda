/*
 * Shows the actions for one bot and the list of its threads in a bottom sheet. The component keeps
 * no state of its own: the pin state, the progress and the error come in as props, and each press
 * goes out through a callback. The sheet does not close itself after an action, so the parent
 * decides when it goes away. From the engine it reads only the id of the selected thread, to mark
 * that row.
 */
import { MessageCircle, Pin, PinOff, Plus, Settings } from 'lucide-react';
import { displayThreadTitle } from '../../../bots/mainBot';
import type { Bot } from '../../../engine/records/types';
import { botTimeLabel } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { FormError } from '../../kit/FormError';
import { Row, RowTime } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { listDrawerThreads } from '../classic/drawerThreads';
import { BotHeader, BottomSheet } from './BottomSheet';
import '../../kit/SettingsGroup.css';
import '../../kit/SettingsRow.css';
import './BotActionsSheet.css';

interface BotActionsSheetProps {
  bot: Bot;
  /**
   * Chooses the icon and the label of the pin row. The press calls onPin in both cases, so the
   * parent must work out the direction.
   */
  pinned: boolean;
  /** Whether a new thread is being created. */
  busy: boolean;
  /**
   * Shown below the rows; null or an empty text shows nothing.
   */
  error: string | null;
  onClose: () => void;
  onOpen: () => void;
  /**
   * Also called for the main thread, with its id.
   */
  onThread: (threadId: string) => void;
  onNewThread: () => void;
  onPin: () => void;
  /**
   * Without it the settings row is left out.
   */
  onSettings?: () => void;
}

/** The actions and the threads of a bot. */
export function BotActionsSheet({
  bot,
  pinned,
  busy,
  error,
  onClose,
  onOpen,
  onThread,
  onNewThread,
  onPin,
  onSettings,
}: BotActionsSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Undefined while nothing is selected, and then no row is marked. The rows compare thread ids
  // alone, without the bot id, so the mark relies on ids that differ between bots.
  const openThreadId = useStore(engine, (state) => state.selection?.threadId);
  return (
    <BottomSheet
      className="r18-actions"
      dataAttributes={{ 'data-r18-actions': bot.id }}
      label={bot.name}
      onClose={onClose}
    >
      <BotHeader bot={bot} />
      <div className="rows r18-group__card">
        <Row
          className="r18-row"
          data-r18-action="open"
          press={{ onClick: onOpen }}
          mark={<MessageCircle />}
          title={t('Открыть чат')}
        />
        <Row
          className="r18-row"
          data-r18-action="pin"
          press={{ onClick: onPin }}
          mark={pinned ? <PinOff /> : <Pin />}
          title={pinned ? t('Открепить') : t('Закрепить')}
        />
        {onSettings && (
          <Row
            className="r18-row"
            data-r18-action="settings"
            press={{ onClick: onSettings }}
            mark={<Settings />}
            title={t('Настройки бота')}
          />
        )}
      </div>
      <h3 className="r18-group__title">{t('Диалоги')}</h3>
      <div className="rows r18-group__card">
        {listDrawerThreads(bot).map(({ threadId, title, time }) => (
          <Row
            key={threadId}
            className="r18-row"
            data-r18-thread={threadId}
            isSelected={threadId === openThreadId}
            press={{ onClick: () => onThread(threadId) }}
            title={displayThreadTitle(title)}
            aside={<RowTime at={time} format={botTimeLabel} />}
          />
        ))}
        <Row
          className="r18-row r18-row--accent"
          data-r18-action="new-thread"
          isBusy={busy}
          press={{ onClick: onNewThread }}
          mark={<Plus />}
          title={t('Новый диалог')}
        />
      </div>
      {error && <FormError>{error}</FormError>}
    </BottomSheet>
  );
}
