/*
 * Shows the selected bot in a modal that switches between two views, the profile and the settings.
 * The outer component reads the bot from the engine's store, and the inner one holds the view in
 * local state and derives the title, the header buttons and the body from it. Both views get the
 * same onClose, so either can close the whole drawer.
 */
import { ArrowLeft, Ellipsis, Settings } from 'lucide-react';
import { useState } from 'react';
import { emitPageEvent } from '../../../engine/pageEvents';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { IconButton } from '../../../shell/kit/IconButton';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { BotProfile } from './BotProfile';
import { BotSettingsTab } from './settings/BotSettingsTab';
import './BotProfileDrawer.css';

/** The profile and settings of the selected bot in the classic interface. */
export function BotProfileDrawer({ onClose }: { onClose: () => void }) {
  const bot = useStore(useWorkspace().engine, (state) => state.selectedBot);
  // The key remounts the drawer when another bot gets selected, so the settings view of one bot
  // does not stay open for the next. With no selected bot nothing is rendered.
  return bot && <Drawer key={bot.id} bot={bot} onClose={onClose} />;
}

function Drawer({ bot, onClose }: { bot: Bot; onClose: () => void }) {
  const { t } = useI18n();
  const [isInSettings, setInSettings] = useState(false);
  // Serves twice in the settings view: as the line above the title and as the label of the button
  // that leads back.
  const profile = t('Профиль бота');
  const settings = t('Настройки бота');
  const openMenu = () => {
    onClose();
    // Waits until the modal has closed, because an open modal would not let the menu take the
    // focus.
    setTimeout(() => emitPageEvent('tolva:open-conversation-menu'));
  };
  return (
    <AppModal
      className="bot-profile-drawer-463"
      title={isInSettings ? settings : bot.name}
      eyebrow={isInSettings ? profile : undefined}
      onClose={onClose}
      headerAction={
        isInSettings ? (
          <IconButton label={profile} onClick={() => setInSettings(false)}>
            <ArrowLeft aria-hidden="true" />
          </IconButton>
        ) : (
          <>
            <IconButton label={settings} onClick={() => setInSettings(true)}>
              <Settings aria-hidden="true" />
            </IconButton>
            <IconButton label={t('Меню диалога')} onClick={openMenu}>
              <Ellipsis aria-hidden="true" />
            </IconButton>
          </>
        )
      }
    >
      {isInSettings ? (
        <BotSettingsTab bot={bot} onClose={onClose} />
      ) : (
        <BotProfile bot={bot} onClose={onClose} />
      )}
    </AppModal>
  );
}
