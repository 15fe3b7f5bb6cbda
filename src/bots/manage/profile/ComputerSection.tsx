/*
 * Shows which computer a bot has, as a single row that opens the live screen when pressed. The
 * computer is looked up in the engine's surface status on each store update, so the note follows
 * its state.
 */
import { Monitor } from 'lucide-react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Row } from '../../../shell/kit/Row';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ChatMascot } from '../../avatar/ChatMascot';
import { ProfileSection } from './ProfileSection';

export function ComputerSection({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const computer = useStore(engine, (state) =>
    state.surfaceStatus?.computers.find(({ botId, threadId }) => botId === bot.id && !threadId),
  );
  // Stays undefined when the bot has no computer of its own, for example when its entries all
  // carry a threadId. The note then says that none is selected.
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
