/*
 * Puts together the controls for the selected bot from the engine's selection and the readiness of
 * the models. Both icon buttons open the same model dialog. The place before the last button
 * varies: it offers to connect a model if there is none, and otherwise holds the model pill, or
 * nothing while the engine is offline. Connecting a model and opening the settings are left to the
 * callbacks of the workspace.
 */
import { Cpu, Layers } from 'lucide-react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { openModelDialog } from './openModelDialog';

/** The controls for the bot's computer and model. */
export function BotControls() {
  const { t } = useI18n();
  const chat = useChat();
  const { engine, readiness } = chat;
  const { callbacks } = useWorkspace();
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  // Without a selection the model pill gets an empty string, not undefined.
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const modelLabel = useStore(readiness, (state) => state.headerLabel);
  // This is tested before `isOffline`, so the button for connecting a model also appears while the
  // engine is offline.
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  // The device stores the bots, but not their models. The models are therefore unknown while the
  // engine is unreachable.
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  // The return comes after all hooks, because React needs the same hooks in the same order at
  // every render, also when a bot is selected later.
  if (!botId) return null;
  const { onConnectAI, onOpenSettings } = callbacks;
  return (
    <>
      <IconButton
        className="compact-model-icon-463"
        data-fold="3"
        label={t('Модель')}
        title={modelLabel}
        onClick={() => openModelDialog(chat)}
      >
        <Cpu aria-hidden="true" />
      </IconButton>
      <Screen
        name="SurfacePicker"
        as="background"
        props={{
          // The page event spares this component a reference to the code that opens the live
          // screen.
          onOpenLiveScreen: () => emitPageEvent('tolva:open-live-screen-full-577'),
          onOpenSettings,
        }}
      />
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
        !isOffline && (
          <span className="chat-model">
            <Screen
              name="ModelPill"
              as="background"
              props={{ botId, threadId, onConnect: onConnectAI }}
            />
          </span>
        )
      )}
      <IconButton
        className="model-failover-open"
        data-fold="5"
        label={t('Основная и резервные модели')}
        onClick={() => openModelDialog(chat)}
      >
        <Layers aria-hidden="true" />
      </IconButton>
    </>
  );
}
