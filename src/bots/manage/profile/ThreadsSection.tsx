import { MessageSquare, Plus } from 'lucide-react';
import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { includesText } from '../../../i18n/includesText';
import { translate } from '../../../i18n/translate';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { useNewThread } from '../../../shell/engineState/threads/useNewThread';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Row } from '../../../shell/kit/Row';
import { SearchField } from '../../../shell/kit/SearchField';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { displayThreadTitle } from '../../mainBot';
import { MoreToggle } from './MoreToggle';
import { ProfileSection } from './ProfileSection';

interface FoundThread {
  threadId: string;
  title: string;
}

/** Returns the bot's active threads whose title contains the search text, newest first. */
function findThreads(bot: Bot, search: string): FoundThread[] {
  const main = getMainThreadId(bot);
  return bot.tasks
    .filter((task) => !task.archivedAt)
    .sort((one, other) => (other.updatedAt ?? other.createdAt) - (one.updatedAt ?? one.createdAt))
    .map(({ threadId, title }) => ({
      threadId,
      title: threadId === main ? translate('Основной чат') : displayThreadTitle(title),
    }))
    .filter(({ title }) => includesText(title, search));
}

const collapsedCount = 4;

export function ThreadsSection({ bot, onClose }: { bot: Bot; onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const selectedId = useStore(engine, (state) => state.selection?.threadId);
  const { create, isBusy, error } = useNewThread(engine, onClose);
  const [search, setSearch] = useState('');
  const [isExpanded, setExpanded] = useState(false);
  const found = findThreads(bot, search);
  const newThread = t('Новый диалог');
  const open = (threadId: string) => {
    engine.selectThread(bot.id, threadId);
    onClose();
  };
  return (
    <ProfileSection
      title={t('Диалоги')}
      action={
        <Button size="sm" disabled={isBusy} onClick={() => create(bot.id, newThread)}>
          {isBusy ? <Spinner /> : <Plus size={14} aria-hidden="true" />}
          {newThread}
        </Button>
      }
    >
      <SearchField label={t('Найти диалог…')} value={search} onChange={setSearch} />
      {error && <FormError>{error}</FormError>}
      {found.length > 0 && (
        <div className="rows">
          {found.slice(0, isExpanded ? undefined : collapsedCount).map(({ threadId, title }) => (
            <Row
              key={threadId}
              className={threadId === selectedId ? 'is-current' : ''}
              isSelected={threadId === selectedId}
              mark={<MessageSquare aria-hidden="true" />}
              title={title}
              press={{ onClick: () => open(threadId) }}
            />
          ))}
        </div>
      )}
      {found.length > collapsedCount && <MoreToggle isOpen={isExpanded} onChange={setExpanded} />}
    </ProfileSection>
  );
}
