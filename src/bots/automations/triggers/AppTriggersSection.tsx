/*
 * Lists the app triggers and lets the user create, pause, resume and test them. Changes go through
 * list.run, which takes the request and the text for success and reports the result in the message
 * of the section. The form state decides whether the form is shown, and is passed to useAppEvents
 * along with the bot. TriggerSection draws the shared layout around both.
 */
import { Zap } from 'lucide-react';
import { useState } from 'react';
import {
  type AppTrigger,
  createAppTrigger,
  listAppTriggers,
  patchAppTrigger,
  testAppTrigger,
} from '../../../engine/endpoints/automations';
import { useI18n } from '../../../i18n/I18nProvider';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { automationErrorText } from '../automationErrorText';
import { AppTriggerForm, type NewAppTrigger } from './AppTriggerForm';
import { type FormState, TriggerRow, TriggerSection } from './TriggerSection';
import { useAppEvents } from './useAppEvents';
import { useTriggerList } from './useTriggerList';

/** Triggers that start a bot when something happens in a connected app. */
export function AppTriggersSection({ botId }: { botId: string }) {
  const { t } = useI18n();
  const { api } = useWorkspace().engine;
  const list = useTriggerList(listAppTriggers);
  // Starts as "unused" rather than "closed", so the button doesn't take the focus when the page
  // first appears.
  const [form, setForm] = useState<FormState>('unused');
  const [isBusy, setBusy] = useState(false);
  const catalogue = useAppEvents(botId, form === 'open');

  // Sends the request and returns whether it succeeded, which the form uses to keep or clear what
  // was typed. A name of only whitespace is replaced by the label of the event, for example
  // "GitHub · New issue".
  const create = async ({ chosen: { app, event, label }, name, prompt }: NewAppTrigger) => {
    setBusy(true);
    // Removes the message of an earlier action, so it isn't taken for the result of this one.
    list.clearMessage();
    // Status 403 gets its own text, which tells the user where to grant the bot access to the app.
    // Other failures use the shared error text.
    const result = await list.run(
      createAppTrigger(api, { botId, name: name.trim() || label, prompt, app, event }),
      t('Автоматизация по событию создана'),
      ({ status, error }) =>
        status === 403
          ? t('У этого бота нет доступа к приложению. Разрешите его в «Приложениях» бота.')
          : automationErrorText(status, error),
    );
    setBusy(false);
    // On failure the form stays open with its input, below which the section shows the error.
    if (result.ok) setForm('closed');
    return result.ok;
  };
  // Here enabled is still the state before the request, so true leads to the text for a paused
  // trigger.
  const toggle = ({ id, enabled }: AppTrigger) =>
    list.run(
      patchAppTrigger(api, id, { enabled: !enabled }),
      enabled ? t('Поставлено на паузу') : t('Разрешено'),
    );

  // Without a bot id onNew is undefined, which disables the button for new triggers. The problem
  // of a trigger is shown only while it is enabled.
  return (
    <TriggerSection
      kind="app"
      icon={<Zap aria-hidden="true" />}
      title={t('События приложений')}
      loadingLabel={t('Загружаем события')}
      emptyText={t(
        'Пока ничего нет: бот может реагировать на новое письмо, событие календаря и другое.',
      )}
      newLabel={t('mig.state_new')}
      list={list}
      form={form}
      onNew={botId ? () => setForm('open') : undefined}
      renderEntry={(trigger) => (
        <TriggerRow
          key={trigger.id}
          kind="app"
          trigger={trigger}
          note={`${trigger.app} · ${trigger.event}`}
          problem={trigger.enabled ? trigger.problem : ''}
          enabledLabel={t('включена')}
          onToggle={() => toggle(trigger)}
          onTest={() => list.run(testAppTrigger(api, trigger.id), t('Тестовый запуск принят'))}
        />
      )}
    >
      {form === 'open' && (
        <AppTriggerForm
          botId={botId}
          catalogue={catalogue}
          isBusy={isBusy}
          onCreate={create}
          onCancel={() => setForm('closed')}
        />
      )}
    </TriggerSection>
  );
}
