import { ArrowLeft, Ellipsis, Settings } from 'lucide-react';
import { useState } from 'react';
import { tell } from '../../../engine/pageEvents';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { BotProfile } from './BotProfile';
import { BotSettingsTab } from './settings/BotSettingsTab';
import './BotProfileDrawer.css';

/** The selected bot in the classic look: what it does, what it made, and all that can be set. */
export function BotProfileDrawer({ onClose }: { onClose: () => void }) {
  const bot = useStore(useWorkspace().engine, (state) => state.selectedBot);
  return bot && <Drawer key={bot.id} bot={bot} onClose={onClose} />;
}

function Drawer({ bot, onClose }: { bot: Bot; onClose: () => void }) {
  const { t } = useI18n();
  // "All bot settings" leads here from the current look.
  const { classicFallback } = useWorkspace().navigation.get();
  const [isInSettings, setInSettings] = useState(classicFallback === 'botProfile');
  const profile = t('Профиль бота');
  const settings = t('Настройки бота');
  const openMenu = () => {
    onClose();
    // The chat answers once the window over it is gone.
    setTimeout(() => tell('tolva:open-conversation-menu'));
  };
  return (
    <AppModal
      className="bot-profile-drawer-463"
      title={isInSettings ? settings : bot.name}
      eyebrow={isInSettings ? bot.name : undefined}
      onClose={onClose}
      headerAction={
        isInSettings ? (
          <Button variant="ghost" size="sm" onClick={() => setInSettings(false)}>
            <ArrowLeft size={16} aria-hidden="true" />
            <span className="bot-profile-way">{profile}</span>
          </Button>
        ) : (
          <>
            <Button variant="ghost" size="sm" onClick={() => setInSettings(true)}>
              <Settings size={16} aria-hidden="true" />
              <span className="bot-profile-way">{settings}</span>
            </Button>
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
