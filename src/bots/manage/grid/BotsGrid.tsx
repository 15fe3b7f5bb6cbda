/*
 * Shows the bots of the workspace as cards, or an invitation to create the first one. The list
 * comes from the engine store. BotCard reports clicks, and this component acts on them: opening a
 * thread selects it in the engine and then tells the parent, while changing a look opens a dialog
 * held in local state.
 */
import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { EmptyState } from '../../../shell/kit/EmptyState';
import { Panel } from '../../../shell/kit/Panel';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { BotAppearanceModal } from '../../eye/picker/BotAppearanceModal';
import { getListedEyeLook } from '../../eye/useEyeLook';
import { BotCard } from './BotCard';
import './BotsGrid.css';

function NoBots() {
  const { t } = useI18n();
  // The callback is optional; without it the empty state has no create button. The entry for a
  // code is shown either way.
  const { onCreate } = useWorkspace().callbacks;
  return (
    <>
      <EmptyState
        title={t('Ботов пока нет')}
        description={t('Создайте ассистента, и он появится здесь.')}
        action={
          onCreate && (
            <Button variant="primary" onClick={onCreate}>
              {t('Создать ассистента')}
            </Button>
          )
        }
      />
      <div className="r19-empty-entry" data-r19-empty-entry="">
        <Screen name="HaveCodeButton" as="background" />
      </div>
    </>
  );
}

interface BotsGridProps {
  /** Called after a thread was selected, so that the parent shows the chat. */
  onOpenChat: () => void;
}

export function BotsGrid({ onOpenChat }: BotsGridProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  // Doubles as the open state of the dialog: null means closed, and a bot means that the dialog is
  // open for it.
  const [editedBot, setEditedBot] = useState<Bot | null>(null);
  const close = () => setEditedBot(null);
  const openThread = (bot: Bot, threadId: string) => {
    // Selection comes first, so that the engine already points to the right thread when the parent
    // brings up the chat. The bot id is needed along with the thread id.
    engine.selectThread(bot.id, threadId);
    onOpenChat();
  };
  // The dialog stands beside the panel and not inside a card, so one instance serves all bots. Its
  // fallback look is worked out from the whole list together with the bot's id.
  return (
    <div className="page-scroll">
      <Panel
        head={{
          eyebrow: t('Ваши ассистенты'),
          title: t('Боты'),
          description: t(
            'Ассистенты и диалоги вашего Tolva. Откройте основной чат или отдельную задачу.',
          ),
        }}
        empty={bots.length === 0 && <NoBots />}
      >
        <div className="bots-grid">
          {bots.map((bot) => (
            <BotCard
              key={bot.id}
              bot={bot}
              onChangeLook={() => setEditedBot(bot)}
              onOpen={(threadId) => openThread(bot, threadId)}
            />
          ))}
        </div>
      </Panel>
      {editedBot && (
        <BotAppearanceModal
          bot={editedBot}
          fallback={getListedEyeLook(bots, editedBot.id)}
          onClose={close}
        />
      )}
    </div>
  );
}
