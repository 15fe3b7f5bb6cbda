/*
 * Shows the outbox items it is given in a modal, each with the outbox's own retry and cancel
 * actions. The name above an item comes from the engine's list of all bots.
 */
import type { OutboxItem } from '../../composer';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { QueuedMessage } from './QueuedMessage';

interface UnsentMessagesProps {
  items: OutboxItem[];
  onClose: () => void;
}

/** Lists unsent messages of other chats, which may belong to a deleted bot. */
export function UnsentMessages({ items, onClose }: UnsentMessagesProps) {
  const { t } = useI18n();
  const { engine, outbox } = useChat();
  const bots = useStore(engine, (state) => state.allBots);
  return (
    <AppModal title={t('Не отправлено')} onClose={onClose}>
      {items.map((item) => {
        // If the bot is gone, this finds nothing and the heading is left out, but the message can
        // still be retried or cancelled.
        const bot = bots.find(({ id }) => id === item.botId);
        return (
          <section key={item.sendId}>
            {bot && <h3>{bot.name}</h3>}
            <QueuedMessage item={item} onRetry={outbox.retry} onCancel={outbox.cancel} />
          </section>
        );
      })}
    </AppModal>
  );
}
