import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { getRefCreator } from '../../shell/device/sharingLinks';
import { Button } from '../../shell/kit/Button';
import { TextArea } from '../../shell/kit/TextArea';
import { useAction } from '../../shell/kit/useAction';
import { FailureNotice, failureCode } from './FailureNotice';
import type { Listing } from './listing';
import { SignInFirst } from './SignInFirst';
import { useAccount } from './useAccount';

interface RequestAccessFormProps {
  listing: Listing;
  onDone: () => void;
}

/** Asks the author of a bot for access to it. */
export function RequestAccessForm({ listing, onDone }: RequestAccessFormProps) {
  const { t } = useI18n();
  const account = useAccount();
  const [message, setMessage] = useState('');
  const { run, running, error, done } = useAction(failureCode);
  const send = async () => {
    const refCreator = listing.refCreator ?? getRefCreator();
    await SharingApi.requestAccess(listing.id, message.trim(), refCreator);
    // The product's own bots come at once.
    await account?.engine.refreshBots().catch(() => {});
  };
  const title = t('Запросить доступ');
  if (!account) {
    return (
      <SignInFirst
        title={title}
        why={t('Войдите по почте — автор увидит заявку и выдаст доступ в одно нажатие.')}
        intent={{ view: 'bot', slug: listing.slug, action: 'request' }}
        onCancel={onDone}
      />
    );
  }
  if (done) {
    return (
      <section className="r19-v2-form" role="status">
        <h4>{t('Заявка отправлена')}</h4>
        <p>
          {t(
            'Когда автор выдаст доступ, бот появится у вас во «Входящих» с кнопкой «Открыть бота».',
          )}
        </p>
        <Button onClick={onDone}>{t('Готово')}</Button>
      </section>
    );
  }
  return (
    <form
      className="r19-v2-form"
      onSubmit={(event) => {
        event.preventDefault();
        void run('send', send, 'sent');
      }}
    >
      <h4>{title}</h4>
      <p>{t('Автор увидит почту из вашего аккаунта.')}</p>
      <TextArea
        label={t('Для чего вам этот бот?')}
        placeholder={t('Необязательно')}
        maxLength={500}
        rows={2}
        value={message}
        onChange={({ target }) => setMessage(target.value)}
      />
      <FailureNotice code={error} />
      <div className="r19-v2-actions">
        <Button type="submit" variant="primary" disabled={running !== null}>
          {t(running ? 'Отправляем…' : 'Отправить заявку')}
        </Button>
        <Button variant="ghost" onClick={onDone}>
          {t('Отмена')}
        </Button>
      </div>
    </form>
  );
}
