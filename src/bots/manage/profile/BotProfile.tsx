import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { ChatMascot } from '../../avatar/ChatMascot';
import { ChoiceGroup } from '../../avatar/studio/ChoiceGroup';
import { BotName } from '../name/BotName';
import { ComputerSection } from './ComputerSection';
import { BotLibraryTab } from './library/BotLibraryTab';
import { RoutinesSection } from './RoutinesSection';
import { SuggestionsSection } from './SuggestionsSection';
import { ThreadsSection } from './ThreadsSection';
import { VoiceSection } from './VoiceSection';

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
