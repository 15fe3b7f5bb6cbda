import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { getRefCreator } from '../../shell/device/sharingLinks';
import { Button } from '../../shell/kit/Button';
import { ListingForm } from './ListingForm';
import type { Listing } from './listing';
import { useAccount } from './useAccount';

const sent = {
  title: 'Заявка отправлена',
  text: 'Когда автор выдаст доступ, бот появится у вас во «Входящих» с кнопкой «Открыть бота».',
};
/** Of the product's own bots nobody has to be asked. */
const given = {
  title: 'Бот уже ваш',
  text: 'Он стоит в списке ваших ботов и отвечает на вашей модели.',
};

interface RequestAccessFormProps {
  listing: Listing;
  onDone: () => void;
}

/** Asks the author of a bot for access to it. */
export function RequestAccessForm({ listing, onDone }: RequestAccessFormProps) {
  const { t } = useI18n();
  const account = useAccount();
  const [outcome, setOutcome] = useState<typeof sent | null>(null);
  const send = async (message: string) => {
    const refCreator = listing.refCreator ?? getRefCreator();
    const botId = await SharingApi.requestAccess(listing.id, message, refCreator);
    if (botId) await account?.engine.refreshBots().catch(() => {});
    setOutcome(botId ? given : sent);
  };
  if (outcome) {
    return (
      <section className="r19-v2-form" role="status">
        <h4>{t(outcome.title)}</h4>
        <p>{t(outcome.text)}</p>
        <Button onClick={onDone}>{t('Готово')}</Button>
      </section>
    );
  }
  return (
    <ListingForm
      title={t('Запросить доступ')}
      label={t('Для чего вам этот бот?')}
      submitLabel={t('Отправить заявку')}
      why={t('Войдите по почте — автор увидит заявку и выдаст доступ в одно нажатие.')}
      intent={{ view: 'bot', slug: listing.slug, action: 'request' }}
      onSend={send}
      onCancel={onDone}
    >
      <p>{t('Автор увидит почту из вашего аккаунта.')}</p>
    </ListingForm>
  );
}
