/*
 * Draws the profile of one bot: its mascot, name and description on top, and below them a tab list
 * that swaps the body. The chosen tab is local state, so a fresh mount starts at activity, and
 * switching tabs unmounts the sections of the tab left behind. The bot comes down as a prop, while
 * the computer and voice sections fetch the rest from the workspace themselves. The close callback
 * goes only to the threads and suggestions sections, whose clicks lead back to the chat.
 */
import { Monitor } from 'lucide-react';
import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Row } from '../../../shell/kit/Row';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ChatMascot } from '../../avatar/ChatMascot';
import { ChoiceGroup } from '../../avatar/studio/ChoiceGroup';
import { BotName } from '../name/BotName';
import { BotLibraryTab } from './library/BotLibraryTab';
import { ProfileSection } from './ProfileSection';
import { RoutinesSection } from './RoutinesSection';
import { SuggestionsSection } from './SuggestionsSection';
import { ThreadsSection } from './ThreadsSection';

function ComputerSection({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  // Entries that carry a threadId belong to a single thread and are skipped, so only the computer
  // of the bot as a whole counts. While surfaceStatus is null the result is undefined.
  const computer = useStore(engine, (state) =>
    state.surfaceStatus?.computers.find(({ botId, threadId }) => botId === bot.id && !threadId),
  );
  // A ready computer shows its state, one in another state shows its name. With no computer, or
  // one with an empty name, the row's note falls back to the "not selected" text.
  const state = computer?.state === 'ready' ? t('Готов') : computer?.name;
  return (
    <ProfileSection title={t('Компьютер')}>
      <div className="rows">
        <Row
          mark={<Monitor aria-hidden="true" />}
          title={<strong>{t('Компьютер бота')}</strong>}
          note={state || t('Не выбран')}
          end={
            <>
              <ChatMascot bot={bot} size={34} />
              <span className="visually-hidden">{t('Открыть экран')}</span>
            </>
          }
          press={{ onClick: callbacks.onOpenLive }}
        />
      </div>
    </ProfileSection>
  );
}

function VoiceSection() {
  const { t } = useI18n();
  const { callbacks } = useWorkspace();
  return (
    <ProfileSection title={t('Голосовой чат')}>
      <div className="bot-profile-voice">
        <span>{t('Голос')}</span>
        <Screen name="LiveCallControl" />
        <Button size="sm" onClick={() => callbacks.onOpenSettings('voice')}>
          {t('Настроить голос')}
        </Button>
      </div>
    </ProfileSection>
  );
}

/**
 * The values are translation keys, which are passed to t only while rendering. The key order is
 * also the order of the tabs.
 */
const tabLabels = { activity: 'Активность', library: 'Библиотека' };
type Tab = keyof typeof tabLabels;
const tabIds = Object.keys(tabLabels) as Tab[];

interface BotProfileProps {
  bot: Bot;
  onClose: () => void;
}

export function BotProfile({ bot, onClose }: BotProfileProps) {
  const { t } = useI18n();
  const [tab, setTab] = useState<Tab>('activity');
  return (
    <>
      <div className="bot-profile-identity-463">
        <ChatMascot bot={bot} size={72} />
        <BotName bot={bot} />
        {bot.description && <p>{bot.description}</p>}
      </div>
      <ChoiceGroup
        isTabList
        label={t('Профиль бота')}
        items={tabIds}
        chosen={tab}
        onChoose={setTab}
        className="bot-profile-tabs"
        itemClass="bot-profile-tab"
        itemAttribute="data-bot-profile-tab"
      >
        {(item) => t(tabLabels[item])}
      </ChoiceGroup>
      <div role="tabpanel" aria-label={t(tabLabels[tab])} className="bot-profile-body">
        {tab === 'library' ? (
          <BotLibraryTab />
        ) : (
          <>
            <ThreadsSection bot={bot} onClose={onClose} />
            <RoutinesSection botId={bot.id} />
            <SuggestionsSection onClose={onClose} />
            <ComputerSection bot={bot} />
            <VoiceSection />
          </>
        )}
      </div>
    </>
  );
}
