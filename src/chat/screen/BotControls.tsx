import { Cpu, Layers } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { slots } from '../slots';
import { useChat } from './ChatParts';
import { openModelDialog } from './modelDialog';

/** Where the bot works and on which model. */
export function BotControls() {
  const { t } = useI18n();
  const chat = useChat();
  const { engine, readiness, exits } = chat;
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const modelLabel = useStore(readiness, (state) => state.headerLabel);
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  if (!botId) return null;
  const { onConnectAI, onOpenSettings } = exits.get();
  return (
    <>
      <IconButton
        className="compact-model-icon-463"
        data-fold="5"
        label={t('Модель')}
        title={modelLabel}
        onClick={() => openModelDialog(chat)}
      >
        <Cpu aria-hidden="true" />
      </IconButton>
      {slots.SurfacePicker && (
        <slots.SurfacePicker
          engine={engine}
          onOpenLiveScreen={() =>
            window.dispatchEvent(new Event('tolva:open-live-screen-full-577'))
          }
          onOpenSettings={onOpenSettings}
        />
      )}
      {hasNoModel ? (
        <Button
          variant="ghost"
          size="sm"
          className="model-connect-chip-825"
          data-fold="3"
          title={t('Подключить модель')}
          onClick={onConnectAI}
        >
          {t('Модель не подключена')}
        </Button>
      ) : (
        slots.ModelPill && (
          <slots.ModelPill
            engine={engine}
            botId={botId}
            threadId={threadId}
            onConnect={onConnectAI}
          />
        )
      )}
      {slots.ModelFailoverModal && (
        <IconButton
          className="model-failover-open"
          data-fold="5"
          label={t('Основная и резервные модели')}
          onClick={() => openModelDialog(chat)}
        >
          <Layers aria-hidden="true" />
        </IconButton>
      )}
    </>
  );
}
