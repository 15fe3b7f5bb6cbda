/*
 * Puts together the settings sheet of the selected bot from groups of rows, and opens the look
 * editor as a second layer beside it. The bot comes from the engine store, and the groups receive
 * it as a prop. Closing is passed down to the groups that lead elsewhere, so that they can dismiss
 * the sheet themselves. Once connected, the sheet also loads the routines, which the ability rows
 * count.
 */
import { Cpu, Pencil } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { isSharedBot } from '../../../engine/sharedBots';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { SettingsGroup } from '../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../shell/kit/SettingsRow';
import { SheetLayer } from '../../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../../shell/kit/SheetTopBar';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { BotAvatar } from '../../avatar/BotAvatar';
import { modelName } from '../modelName';
import { BotName } from '../name/BotName';
import { AbilityRows } from './AbilityRows';
import { ApprovalRows } from './ApprovalRows';
import { BotLookEditor } from './BotLookEditor';
import { SharingAndArchiveRows } from './SharingAndArchiveRows';
import './BotSettingsSheet.css';

/**
 * The edit button only reports the click; the sheet holds the state that opens the editor.
 */
function BotHero({ bot, onEditLook }: { bot: Bot; onEditLook: () => void }) {
  const { t } = useI18n();
  return (
    <div className="r18-bot-hero" data-r18-bot-hero={bot.id}>
      <div className="r18-bot-hero__face">
        <BotAvatar bot={bot} size={112} />
        <IconButton
          label={t('Изменить облик')}
          variant="secondary"
          data-r18-edit-look=""
          onClick={onEditLook}
        >
          <Pencil aria-hidden="true" />
        </IconButton>
      </div>
      <BotName key={bot.id} bot={bot} />
      {bot.description && <p>{bot.description}</p>}
    </div>
  );
}

/**
 * Shows the model's name, or a text saying that none is chosen if modelName gives null or
 * undefined. A click starts the workspace's flow for connecting an AI.
 */
function ModelRows({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const name = useStore(engine, (state) => modelName(bot, state.instances));
  return (
    <SettingsGroup title={t('Этот разговор')} testId="conversation">
      <SettingsRow
        testId="model"
        icon={<Cpu />}
        label={t('Модель')}
        value={name ?? t('Модель не выбрана')}
        onClick={callbacks.onConnectAI}
      />
    </SettingsGroup>
  );
}

interface BotSettingsSheetProps {
  /** Opens the same settings in the classic interface. */
  onClassic?: () => void;
  /**
   * Also runs when a row leads elsewhere, after archiving, and when the look editor leaves for the
   * chat.
   */
  onClose: () => void;
}

export function BotSettingsSheet({ onClassic, onClose }: BotSettingsSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Falls back to the first bot if none is selected. With no bots at all this is undefined, and
  // nothing is rendered.
  const bot = useStore(engine, (state) => state.selectedBot ?? state.bots[0]);
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const [isEditing, setEditing] = useState(false);
  // Runs again when the connection comes back, because isConnected then changes from false to
  // true.
  useEffect(() => {
    if (isConnected) void engine.loadSection('routines');
  }, [isConnected, engine]);
  // This has to stay below the hooks, since React needs the same hooks in each render.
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
