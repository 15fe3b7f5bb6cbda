import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { bindTextField } from '../../../shell/kit/bindTextField';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { TriggerForm } from './TriggerForm';
import { createDataAttribute } from './TriggerSection';

const emptyFields = { name: '', prompt: '', types: '' };
export type NewWebhook = typeof emptyFields;

interface WebhookFormProps {
  isBusy: boolean;
  onCreate: (webhook: NewWebhook) => void;
  onCancel: () => void;
}

export function WebhookForm({ isBusy, onCreate, onCancel }: WebhookFormProps) {
  const { t } = useI18n();
  const [fields, setFields] = useState(emptyFields);
  const bind = bindTextField(fields, setFields);
  return (
    <TriggerForm
      kind="webhook"
      canCreate={fields.name.trim() !== '' && fields.prompt.trim() !== ''}
      isBusy={isBusy}
      onCreate={() => onCreate(fields)}
      onCancel={onCancel}
    >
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
