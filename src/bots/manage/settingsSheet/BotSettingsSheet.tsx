import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { mainThreadOf } from '../../../shell/engineState/threads/bots';
import { Button } from '../../../shell/kit/Button';
import { SheetLayer } from '../../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../../shell/kit/SheetTopBar';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { BotAvatar } from '../../avatar/BotAvatar';
import { BotLookEditor } from './BotLookEditor';
import './BotSettingsSheet.css';

interface BotSettingsSheetProps {
  /** Leads to the same settings in the classic look. */
  onClassic?: () => void;
  onClose: () => void;
}

/** Who a bot is, and the way to its face. */
export function BotSettingsSheet({ onClose }: BotSettingsSheetProps) {
  const { t } = useI18n();
  const { engine, ways } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot ?? state.bots[0]);
  const [isEditing, setEditing] = useState(false);
  if (!bot) return null;
  const title = t('Настройки бота');
  return (
    <>
      <SheetLayer
        label={title}
        className="r18-botsettings-layer r18-layer--filled"
        testId="bot-settings-r18"
        onClose={onClose}
      >
        <SheetTopBar title={title} onClose={onClose} />
        <div className="r18-bot-hero" data-r18-bot-hero={bot.id}>
          <BotAvatar bot={bot} size={112} />
          <h2>{bot.name}</h2>
          {bot.description && <p>{bot.description}</p>}
          <Button data-r18-edit-look="" onClick={() => setEditing(true)}>
            <Pencil aria-hidden="true" />
            {t('Изменить облик')}
          </Button>
        </div>
        <section className="r18-bot-model">
          <h3>{t('Модель в основном чате')}</h3>
          <Screen
            name="BotModelPicker"
            as="background"
            props={{ botId: bot.id, threadId: mainThreadOf(bot), onConnect: ways.onConnectAI }}
          />
        </section>
      </SheetLayer>
      {isEditing && (
        <BotLookEditor
          key={bot.id}
          bot={bot}
          onClose={() => setEditing(false)}
          onLeaveForChat={onClose}
        />
      )}
    </>
  );
}
