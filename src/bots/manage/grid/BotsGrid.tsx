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
import { listedEyeLook } from '../../eye/useEyeLook';
import { BotCard } from './BotCard';
import './BotsGrid.css';

function NoBots() {
  const { t } = useI18n();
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
  /** A thread was chosen, and its chat must come into view. */
  onOpenChat: () => void;
}

/** A card for every bot: its face, its model and its conversations. */
export function BotsGrid({ onOpenChat }: BotsGridProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const [changing, setChanging] = useState<Bot | null>(null);
  const close = () => setChanging(null);
  const openThread = (bot: Bot, threadId: string) => {
    engine.selectThread(bot.id, threadId);
    onOpenChat();
  };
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
              onChangeLook={() => setChanging(bot)}
              onOpen={(threadId) => openThread(bot, threadId)}
            />
          ))}
        </div>
      </Panel>
      {changing && (
        <BotAppearanceModal
          bot={changing}
          fallback={listedEyeLook(bots, changing.id)}
          onClose={close}
        />
      )}
    </div>
  );
}
