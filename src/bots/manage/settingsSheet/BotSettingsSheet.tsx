import { useEffect, useState } from 'react';
import { isSharedBot } from '../../../engine/sharedBots';
import { useI18n } from '../../../i18n/I18nProvider';
import { SheetLayer } from '../../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../../shell/kit/SheetTopBar';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { AbilityRows } from './AbilityRows';
import { ApprovalRows } from './ApprovalRows';
import { BotHero } from './BotHero';
import { BotLookEditor } from './BotLookEditor';
import { ModelRows } from './ModelRows';
import { SharingAndArchiveRows } from './SharingAndArchiveRows';
import './BotSettingsSheet.css';

interface BotSettingsSheetProps {
  /** Opens the same settings in the classic interface. */
  onClassic?: () => void;
  onClose: () => void;
}

export function BotSettingsSheet({ onClassic, onClose }: BotSettingsSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot ?? state.bots[0]);
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const [isEditing, setEditing] = useState(false);
  useEffect(() => {
    if (isConnected) void engine.loadSection('routines');
  }, [isConnected, engine]);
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
        <BotHero bot={bot} onEditLook={() => setEditing(true)} />
        {isSharedBot(bot) && <Screen name="SharedBotProfileCard" props={{ bot }} />}
        <ModelRows bot={bot} />
        <AbilityRows bot={bot} onClose={onClose} />
        <ApprovalRows key={bot.id} bot={bot} />
        <SharingAndArchiveRows bot={bot} onClassic={onClassic} onClose={onClose} />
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
