/*
 * Shows the form for a new webhook, with a name, a prompt and optional event types. A synced form
 * holds the typed values under a key for each bot, and saving passes them to onCreate unchanged.
 * TriggerForm supplies the buttons and blocks a submit while fields are missing or a request is
 * running.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { bindTextField } from '../../../shell/kit/bindTextField';
import { RestoredInput } from '../../../shell/kit/SyncedFormParts';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { useSyncedForm } from '../../../shell/kit/useSyncedForm';
import { TriggerForm } from './TriggerForm';
import { createDataAttribute } from './TriggerSection';

/**
 * The event types are kept as the single text that the user types, separated by commas. Nothing
 * here splits or checks it.
 */
const emptyFields = { name: '', prompt: '', types: '' };
/**
 * Derived from the constant, so a field added there also reaches onCreate.
 */
export type NewWebhook = typeof emptyFields;

interface WebhookFormProps {
  botId: string;
  isBusy: boolean;
  /** Resolves to whether the webhook was created. */
  onCreate: (webhook: NewWebhook) => Promise<boolean>;
  onCancel: () => void;
}

/**
 * Name and prompt must contain more than whitespace, but the check doesn't trim what is sent.
 * Event types may stay empty.
 */
export function WebhookForm({ botId, isBusy, onCreate, onCancel }: WebhookFormProps) {
  const { t } = useI18n();
  const form = useSyncedForm(emptyFields, { draftKey: `webhook for ${botId}` });
  const fields = form.form;
  // Each update is a function that computes the new values from the fields of this render, and the
  // result goes to form.change.
  const bind = bindTextField(fields, (update) => form.change(update(fields)));
  return (
    <TriggerForm
      kind="webhook"
      canCreate={fields.name.trim() !== '' && fields.prompt.trim() !== ''}
      isBusy={isBusy}
      onCreate={() => form.save(async () => emptyFields, onCreate)}
      onCancel={() => {
        // Comes before onCancel, so the draft is already gone when the parent reacts.
        form.discard();
        onCancel();
      }}
    >
      <RestoredInput form={form} />
      <TextField
        label={t('Название')}
        maxLength={120}
        autoFocus
        {...bind('name')}
        {...createDataAttribute('webhook', '-name')}
      />
      <TextArea
        label={t('Что делать, когда придёт событие')}
        maxLength={8000}
        {...bind('prompt')}
        {...createDataAttribute('webhook', '-prompt')}
      />
      <TextField
        label={t('Типы событий (необязательно, через запятую)')}
        placeholder="order.created, invoice.paid"
        spellCheck={false}
        {...bind('types')}
      />
    </TriggerForm>
  );
}
