/*
 * Shows the webhooks of the account's automations, with a form for a new one and the credentials
 * of those just created. Each request goes through the shared list hook, which sets the message
 * for the user and reloads the entries after a success. A successful creation also closes the form
 * and adds the returned credential to local state. That state is the only place where this section
 * keeps it, so it is gone once the section unmounts or the user hides it.
 */
import { Webhook as WebhookIcon } from 'lucide-react';
import { useState } from 'react';
import {
  createWebhook,
  listWebhooks,
  parseEventTypes,
  patchWebhook,
  testWebhook,
  type Webhook,
} from '../../../engine/endpoints/automations';
import type { RawRecord } from '../../../engine/records/coerce';
import { useI18n } from '../../../i18n/I18nProvider';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { type FormState, TriggerRow, TriggerSection } from './TriggerSection';
import { useTriggerList } from './useTriggerList';
import { type NewWebhook, WebhookForm } from './WebhookForm';
import { WebhookSecret } from './WebhookSecret';

interface Secret {
  /**
   * Identifies the entry for React and for hiding. The name cannot do this, because nothing here
   * prevents two webhooks with the same name.
   */
  key: number;
  name: string;
  credential: RawRecord;
}

export function WebhooksSection({ botId }: { botId: string }) {
  const { t } = useI18n();
  const { api } = useWorkspace().engine;
  const list = useTriggerList(listWebhooks);
  const [form, setForm] = useState<FormState>('unused');
  const [isBusy, setBusy] = useState(false);
  // The engine returns each secret only once, so it is shown until the user hides it.
  const [secrets, setSecrets] = useState<Secret[]>([]);

  // Resolves to true when the webhook exists and to false when the request failed. On failure the
  // form stays open, because the form state changes after the check of the result.
  const create = async ({ name, prompt, types }: NewWebhook) => {
    setBusy(true);
    list.clearMessage();
    const eventTypes = parseEventTypes(types);
    const result = await list.run(
      createWebhook(api, { name, prompt, botId, eventTypes, enabled: false }),
      t('Вебхук создан выключенным. Адрес и секрет показываются один раз — проверьте и включите.'),
    );
    setBusy(false);
    if (!result.ok) return false;
    setForm('closed');
    const { credential } = result.value;
    setSecrets((previous) => {
      // Keys rise along the array, so the last one is the highest. With keys 1, 2 and 3, hiding 2
      // leaves 1 and 3, and the next secret gets 4. An empty list starts at 1.
      const key = (previous.at(-1)?.key ?? 0) + 1;
      return [...previous, { key, name: name.trim(), credential }];
    });
    return true;
  };
  // Sends the opposite of the value in the displayed entry. The row changes when the reload after
  // a success delivers the new entry, not at the click.
  const toggle = ({ id, enabled }: Webhook) =>
    list.run(
      patchWebhook(api, id, { enabled: !enabled }),
      enabled ? t('Вебхук на паузе') : t('Вебхук включён'),
    );

  return (
    <TriggerSection
      kind="webhook"
      icon={<WebhookIcon aria-hidden="true" />}
      title={t('Вебхуки')}
      loadingLabel={t('Загружаем вебхуки')}
      emptyText={t('Вебхуков пока нет: другое приложение может разбудить бота по ссылке.')}
      newLabel={t('vault87.badge_new')}
      list={list}
      form={form}
      onNew={botId ? () => setForm('open') : undefined}
      renderEntry={(webhook) => (
        <TriggerRow
          key={webhook.id}
          kind="webhook"
          trigger={webhook}
          note={webhook.eventTypes.join(', ')}
          enabledLabel={t('включён')}
          onToggle={() => toggle(webhook)}
          onTest={() => list.run(testWebhook(api, webhook.id), t('Тестовое событие отправлено'))}
        />
      )}
    >
      {form === 'open' && (
        <WebhookForm
          botId={botId}
          isBusy={isBusy}
          onCreate={create}
          onCancel={() => setForm('closed')}
        />
      )}
      {secrets.map(({ key, ...secret }) => (
        <WebhookSecret
          key={key}
          {...secret}
          onHide={() => setSecrets((previous) => previous.filter((one) => one.key !== key))}
        />
      ))}
    </TriggerSection>
  );
}
