/*
 * Asks for access to a bot through `ListingForm` and then replaces the form with a confirmation.
 * The result of the request decides which one: an id of a bot means that access was granted at
 * once, and no id means that the author has yet to answer.
 */
import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { getRefCreator } from '../../shell/device/sharingLinks';
import { Button } from '../../shell/kit/Button';
import { ListingForm } from './ListingForm';
import type { Listing } from './listing';
import { useOptionalWorkspace } from './useOptionalWorkspace';

const requestSentTexts = {
  title: 'Заявка отправлена',
  text: 'Когда автор выдаст доступ, бот появится у вас во «Входящих» с кнопкой «Открыть бота».',
};
/** The product's own bots are added immediately, without a request to an author. */
const accessGrantedTexts = {
  title: 'Бот уже ваш',
  text: 'Он стоит в списке ваших ботов и отвечает на вашей модели.',
};

interface RequestAccessFormProps {
  listing: Listing;
  onDone: () => void;
}

export function RequestAccessForm({ listing, onDone }: RequestAccessFormProps) {
  const { t } = useI18n();
  const account = useOptionalWorkspace();
  const [outcome, setOutcome] = useState<typeof requestSentTexts | null>(null);
  const send = async (message: string) => {
    // A creator named by the listing wins; the one from `getRefCreator` is used if that is null or
    // undefined.
    const refCreator = listing.refCreator ?? getRefCreator();
    const botId = await SharingApi.requestAccess(listing.id, message, refCreator);
    // Access is already granted at this point, so a failed refresh is ignored. Otherwise the form
    // would report an error for a request that succeeded.
    if (botId) await account?.engine.refreshBots().catch(() => {});
    setOutcome(botId ? accessGrantedTexts : requestSentTexts);
  };
  // An account with an e-mail address is named after it.
  const session = account?.engine.get().session;
  const hasEmail = session?.kind === 'session' && session.label.includes('@');
  // `as const` keeps the literal types that `ListingForm` expects for `intent`. The action lets
  // the request continue after the sign-in.
  const intent = { view: 'bot', slug: listing.slug, action: 'request' } as const;
  if (outcome) {
    return (
      <section className="r19-v2-form" role="status">
        <h4>{t(outcome.title)}</h4>
        <p>{t(outcome.text)}</p>
        <Button onClick={onDone}>{t('Готово')}</Button>
      </section>
    );
  }
  // Without a `label` the form has no text field, so `send` receives an empty message here.
  if (listing.trust === 'tolva_pick') {
    return (
      <ListingForm
        title={listing.title}
        submitLabel={t('Добавить бота')}
        intent={intent}
        onSend={send}
        onCancel={onDone}
      />
    );
  }
  return (
    <ListingForm
      title={t('Запросить доступ')}
      label={t('Для чего вам этот бот?')}
      submitLabel={t('Отправить заявку')}
      why={t('Войдите по почте — автор увидит заявку и выдаст доступ в одно нажатие.')}
      intent={intent}
      onSend={send}
      onCancel={onDone}
    >
      {hasEmail && <p>{t('Автор увидит почту из вашего аккаунта.')}</p>}
    </ListingForm>
  );
}
