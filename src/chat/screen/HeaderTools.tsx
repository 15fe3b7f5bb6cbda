import { Search, Settings, Share, Wrench } from 'lucide-react';
import { Suspense } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { listBusyThreads } from '../../shell/engineState/listBusyThreads';
import { IconButton } from '../../shell/kit/IconButton';
import { InboxButton } from '../../shell/kit/InboxButton';
import { Pill } from '../../shell/kit/Pill';
import { useStore } from '../../shell/kit/useStore';
import { sidePanel } from '../sidePanel';
import { hasSharingLayer, slots } from '../slots';
import { ConversationMenu } from '../threads/ConversationMenu';
import { ChatHeaderTools } from '../tools/prefs/ChatHeaderTools';
import { BotControls } from './BotControls';
import { useChat } from './ChatParts';
import { shareThread } from './shareThread';
import { PanelButtons, SplitButton } from './ViewButtons';

function ConnectionPill() {
  const { t } = useI18n();
  const { engine } = useChat();
  const phase = useStore(engine, (state) => state.authPhase);
  const isLive = useStore(engine, (state) => state.livePhase === 'open');
  if (phase === 'offline') {
    return (
      <span className="offline-status-pill">
        <Pill tone="warning">
          <span className="offline-status-pill__long">
            {t('Нет связи · последний сохранённый контекст')}
          </span>
          <span className="offline-status-pill__short" aria-hidden="true">
            {t('Не в сети')}
          </span>
        </Pill>
      </span>
    );
  }
  return phase === 'connected' && isLive ? (
    <span className="live-status-pill">
      <Pill tone="success">{t('Синхронно')}</Pill>
    </span>
  ) : null;
}

/** Ways to other screens that the sidebar offers where there is room for one. */
function PhoneTools() {
  const { t } = useI18n();
  const { engine, wave, exits } = useChat();
  const inboxCount = useStore(wave, (state) => state.inboxCount);
  const isWorking = useStore(
    engine,
    (state) => listBusyThreads(state.bots, state.liveActivityByThread).length > 0,
  );
  const { onOpenSearch, onOpenInbox, onOpenTools, onOpenSettings } = exits.get();
  return (
    <>
      {onOpenSearch && (
        <IconButton
          className="chat-mobile-tools"
          data-fold="3"
          label={t('Глобальный поиск')}
          onClick={onOpenSearch}
        >
          <Search aria-hidden="true" />
        </IconButton>
      )}
      {onOpenInbox && (
        <span className="chat-mobile-tools" data-fold="3">
          <InboxButton
            place="header"
            count={inboxCount}
            working={isWorking}
            onClick={onOpenInbox}
          />
        </span>
      )}
      {onOpenTools && (
        <IconButton
          className="chat-mobile-tools"
          data-fold="3"
          label={t('Инструменты и память')}
          onClick={onOpenTools}
        >
          <Wrench aria-hidden="true" />
        </IconButton>
      )}
      <IconButton
        className="chat-mobile-tools"
        data-fold="3"
        label={t('Открыть настройки')}
        onClick={() => onOpenSettings('account')}
      >
        <Settings aria-hidden="true" />
      </IconButton>
    </>
  );
}

/** The tools of the header. Those for which there is no room fold into the conversation menu. */
export function HeaderTools() {
  const { t } = useI18n();
  const { engine, wave, exits } = useChat();
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  const messages = useStore(engine, (state) => state.selectedMessages);
  const inboxCount = useStore(wave, (state) => state.inboxCount);
  const ways = exits.get();
  return (
    <Suspense fallback={null}>
      {slots.BridgeHeaderChip && (
        <slots.BridgeHeaderChip onOpenSettings={() => ways.onOpenSettings('computers')} />
      )}
      <BotControls />
      <ConnectionPill />
      {sidePanel && <PanelButtons panel={sidePanel} />}
      <SplitButton />
      <PhoneTools />
      {botId && <ChatHeaderTools engine={engine} messages={messages} botId={botId} />}
      <ConversationMenu
        engine={engine}
        onOpenProfile={ways.onOpenProfile}
        onOpenSettings={ways.onOpenSettings}
        onOpenTools={ways.onOpenTools}
        onOpenApps={ways.onOpenApps}
        onOpenInbox={ways.onOpenInbox}
        inboxCount={inboxCount}
      />
      {hasSharingLayer && (
        <IconButton
          data-r19g-header-share
          data-fold="2"
          label={t('Поделиться диалогом')}
          onClick={() => shareThread(engine)}
        >
          <Share aria-hidden="true" />
        </IconButton>
      )}
    </Suspense>
  );
}
