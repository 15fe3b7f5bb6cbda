/*
 * Renders the inputs or the note that belong to one voice service, chosen by the form's provider.
 * Both components are controlled: they show the values of the form they are given and report each
 * edit through onChange, without state of their own. The Azure inputs are a separate component, so
 * the parent can place them apart from the others.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { ServerAddressField } from '../../../shell/kit/ServerAddressField';
import { TextField } from '../../../shell/kit/TextField';
import { DEFAULT_GEMINI_LIVE_MODEL, GEMINI_VOICES, type LiveVoiceForm } from './liveVoiceForm';
import { SwitchRow } from './SwitchRow';

export interface FieldsProps {
  form: LiveVoiceForm;
  /**
   * Takes just the fields that changed. The owner of the form has to merge them into the rest.
   */
  onChange: (fields: Partial<LiveVoiceForm>) => void;
}

/** The fields and notes that only the selected service needs. */
export function ServiceFields({ form, onChange }: FieldsProps) {
  const { t } = useI18n();
  // Turns off spell checking and autofill for model names and addresses. The const assertion keeps
  // the literal types, so the object can be spread into the fields' props.
  const inputProps = { spellCheck: false, autoComplete: 'off' } as const;
  // This service uses the login of the desktop app, so there is a note here instead of inputs.
  if (form.provider === 'codex') {
    return (
      <p className="field-hint" role="status" data-r19j-codex-desktop="">
        {t('Доступно только в локальном приложении Desktop.')}
      </p>
    );
  }
  // A note without inputs. The key field is outside this component and stays available, so a key
  // can still be saved for the desktop app.
  if (form.provider === 'fish') {
    return (
      <p className="field-hint" role="status" data-r19j-fish-web="">
        {t(
          'Fish Audio Live пока недоступен в вебе: ключ сохранится и будет работать в Tolva Desktop.',
        )}
      </p>
    );
  }
  // Gemini has its own voice list, separate from the general voices in the parent. An empty model
  // field shows the default model as its placeholder. With free talk off, the bot answers each
  // phrase and its answer is read word for word.
  if (form.provider === 'gemini') {
    return (
      <>
        <div className="live-voice-pair" data-r19j-live-gemini="">
          <SelectField
            label={t('Голос Gemini')}
            value={form.geminiVoice}
            options={GEMINI_VOICES.map((voice) => [voice, voice])}
            onChange={(geminiVoice) => onChange({ geminiVoice })}
          />
          <TextField
            {...inputProps}
            label={t('Модель Gemini Live')}
            placeholder={DEFAULT_GEMINI_LIVE_MODEL}
            value={form.geminiModel}
            onChange={({ target }) => onChange({ geminiModel: target.value })}
          />
        </div>
        <SwitchRow
          dataAttribute="data-r19j-free-talk"
          label={t('Свободный разговор')}
          note={t(
            'Gemini отвечает сам. Выключено — каждая фраза уходит боту, и его ответ читается слово в слово.',
          )}
          checked={form.freeTalk}
          onChange={(freeTalk) => onChange({ freeTalk })}
        />
      </>
    );
  }
  // Needs both an address and a model name. The address field reports its value directly through
  // onValue, while the text field passes the change event.
  if (form.provider === 'custom') {
    return (
      <div className="live-voice-pair" data-r19j-live-custom="">
        <ServerAddressField
          {...inputProps}
          label={t('Адрес Realtime-сервера')}
          placeholder="https://…/v1/realtime"
          value={form.customEndpoint}
          onValue={(customEndpoint) => onChange({ customEndpoint })}
        />
        <TextField
          {...inputProps}
          label={t('Модель')}
          value={form.customModel}
          onChange={({ target }) => onChange({ customModel: target.value })}
        />
      </div>
    );
  }
  // The remaining services, such as 'openai', need nothing here. 'azure' also ends up here,
  // because its fields come from AzureFields.
  return null;
}

/**
 * Does not check the provider itself, so the caller must render it for 'azure' alone. Azure is
 * addressed by an endpoint and the name of a deployment, which takes the place of a model name.
 */
export function AzureFields({ form, onChange }: FieldsProps) {
  const { t } = useI18n();
  return (
    <div className="live-voice-pair">
      <ServerAddressField
        autoComplete="off"
        label={t('Azure Endpoint')}
        placeholder="https://…"
        value={form.azureEndpoint}
        onValue={(azureEndpoint) => onChange({ azureEndpoint })}
      />
      <TextField
        autoComplete="off"
        spellCheck={false}
        label={t('Azure Deployment')}
        value={form.azureDeployment}
        onChange={({ target }) => onChange({ azureDeployment: target.value })}
      />
    </div>
  );
}
