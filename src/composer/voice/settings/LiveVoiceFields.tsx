/*
 * Renders the form fields for live calls: the service, its voices and key, standby, the history
 * limits, the bot's own service and the silence timeout. It keeps no state. Values come from the
 * form, and each change goes back to the parent through onChange as an object with just the
 * changed field. The chosen service decides which extra fields appear and which hint stands below
 * the key.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { NumberField, SecretField } from '../../../models/formFields';
import { SelectField } from '../../../shell/kit/SelectField';
import { TextField } from '../../../shell/kit/TextField';
import { REALTIME_VOICES } from './liveVoiceForm';
import { AzureFields, type FieldsProps, ServiceFields } from './ServiceFields';
import { SwitchRow } from './SwitchRow';

/**
 * Pairs of the stored provider ID and its label. The labels go through t when they are shown, so
 * the Russian one can be translated while the brand names can stay as they are.
 */
const services = [
  ['openai', 'OpenAI'],
  ['azure', 'Azure'],
  ['gemini', 'Gemini Live'],
  ['elevenlabs', 'ElevenLabs'],
  ['fish', 'Fish Audio'],
  ['custom', 'Свой Realtime-сервер'],
  ['codex', 'Codex'],
] as const;

/**
 * Keyed by provider ID. The type allows undefined because a provider may have no entry, and the
 * key field then falls back to defaultKeyHint.
 */
const keyHints: Record<string, string | undefined> = {
  openai:
    'Возьмите ключ в OpenAI Platform и включите Realtime API. Ключ уходит только в ваш Tolva.',
  azure: 'Введите ключ Azure OpenAI и deployment с поддержкой Realtime.',
  gemini: 'Ключ Gemini API из Google AI Studio. Он же озвучивает ответы голосом Gemini.',
  elevenlabs: 'Ключ ElevenLabs. Он же озвучивает ответы голосом ElevenLabs.',
  custom: 'Ключ вашего Realtime-сервера, если он нужен.',
  codex: 'Codex использует вход в локальном приложении Desktop; ключ не нужен.',
};
/**
 * Of the services in the list above, this applies to 'fish', which has no entry in keyHints. A
 * provider ID that this page does not know gets it too.
 */
const defaultKeyHint =
  'Добавьте ключ Fish Audio. Доступность живых звонков зависит от вашего тарифа.';

/**
 * The voice names serve as both value and label and are not translated. The bot's own list puts an
 * empty value in front of them, which stands for the default voice.
 */
const voices = REALTIME_VOICES.map((voice) => [voice, voice] as const);
/**
 * In seconds. The list is shown while the provider is 'openai' and standby is switched on.
 */
const standbySeconds = [5, 10, 15, 20, 30, 45, 60];
/**
 * In minutes. These are the usual choices, not limits: a saved value of '7' is inserted between 5
 * and 10, while '5' adds nothing, because the Set removes duplicates. The sort has to compare
 * numbers, since the default order would put 10 before 2.
 */
const idleMinutes = [1, 2, 3, 5, 10, 15, 30, 60];

interface LiveVoiceFieldsProps extends FieldsProps {
  botName: string;
  /**
   * Whether a voice service is already set up. Here it changes just the placeholder of the key
   * field, which then says that a new key replaces the saved one. The key itself is not shown.
   */
  isReady: boolean;
}

/**
 * The form holds times as strings, while the lists above hold numbers. The options are therefore
 * converted back to strings, so that the select can match them with the current value.
 */
export function LiveVoiceFields({ form, onChange, botName, isReady }: LiveVoiceFieldsProps) {
  const { t } = useI18n();
  // Controls the conditional parts: the Azure fields for 'azure', and the standby switch for
  // 'openai', with its delay shown once standby is on. The agent ID field depends on
  // form.botProvider instead, so it can appear whichever main service is selected. Choosing
  // another service reports just the provider, so this component does not clear the values of the
  // fields that it hides.
  const { provider } = form;
  // Adds the current value to the options, because other clients can set any value.
  const createTimeOptions = (defaults: number[], value: string, text: string) =>
    [...new Set([...defaults, Number(value)])]
      .sort((one, other) => one - other)
      .map((time) => [String(time), t(text, { value0: time })] as const);

  return (
    <div className="decision460-fields">
      <SelectField
        label={t('Сервис')}
        value={provider}
        options={services.map(([id, label]) => [id, t(label)])}
        onChange={(chosen) => onChange({ provider: chosen })}
      />
      <ServiceFields form={form} onChange={onChange} />
      <div className="live-voice-pair">
        <SelectField
          label={t('Голос для {value0}', { value0: botName })}
          value={form.botVoice}
          options={[['', t('Как голос по умолчанию')], ...voices]}
          onChange={(botVoice) => onChange({ botVoice })}
        />
        <SelectField
          label={t('Голос по умолчанию')}
          value={form.voice}
          options={voices}
          onChange={(voice) => onChange({ voice })}
        />
      </div>
      {provider === 'azure' && <AzureFields form={form} onChange={onChange} />}
      <SecretField
        label={t('Ключ API для звонков')}
        className="voice-key-field"
        placeholder={
          isReady
            ? t('Ключ сохранён · введите новый, чтобы заменить его')
            : t('Вставьте новый ключ')
        }
        hint={t(keyHints[provider] ?? defaultKeyHint)}
        value={form.key}
        onChange={(key) => onChange({ key })}
      />
      <SwitchRow
        label={t('Читать ответы на набранные сообщения')}
        note={t('Во время звонка Tolva читает и ответы на сообщения, которые вы набираете.')}
        checked={form.readTypedReplies}
        onChange={(readTypedReplies) => onChange({ readTypedReplies })}
      />
      {provider === 'openai' && (
        <SwitchRow
          dataAttribute="data-r19j-standby"
          label={t('Режим ожидания')}
          note={t('После тишины звонок засыпает и просыпается от вашего голоса — так дешевле.')}
          checked={form.standby}
          onChange={(standby) => onChange({ standby })}
        />
      )}
      {provider === 'openai' && form.standby && (
        <SelectField
          label={t('Засыпать через')}
          data-r19j-standby-seconds=""
          value={form.standbyIdleSeconds}
          options={createTimeOptions(standbySeconds, form.standbyIdleSeconds, '{value0} сек')}
          onChange={(standbyIdleSeconds) => onChange({ standbyIdleSeconds })}
        />
      )}
      <details className="r19j-live-history" data-r19j-live-history="">
        <summary>{t('Контекст разговора')}</summary>
        <NumberField
          label={t('Сообщений из чата (0–200)')}
          placeholder={t('По умолчанию')}
          {...{ min: 0, max: 200 }}
          value={form.historyMessages}
          onChange={(historyMessages) => onChange({ historyMessages })}
        />
        <NumberField
          label={t('Символов на сообщение (100–12000)')}
          placeholder={t('По умолчанию')}
          {...{ min: 100, max: 12_000 }}
          value={form.historyMessageChars}
          onChange={(historyMessageChars) => onChange({ historyMessageChars })}
        />
        <NumberField
          label={t('Символов всего (500–60000)')}
          placeholder={t('По умолчанию')}
          {...{ min: 500, max: 60_000 }}
          value={form.historyTotalChars}
          onChange={(historyTotalChars) => onChange({ historyTotalChars })}
        />
      </details>
      <SelectField
        label={t('Сервис звонка для {value0}', { value0: botName })}
        data-r19j-bot-override=""
        value={form.botProvider}
        options={[
          ['', t('Как в настройках выше')],
          ['openai', 'OpenAI'],
          ['fish', t('Агент Fish Audio')],
        ]}
        onChange={(botProvider) => onChange({ botProvider })}
      />
      {form.botProvider === 'fish' && (
        <TextField
          label={t('ID агента Fish Audio')}
          data-r19j-fish-agent=""
          placeholder="agent_…"
          autoComplete="off"
          spellCheck={false}
          value={form.fishAgentId}
          onChange={({ target }) => onChange({ fishAgentId: target.value })}
        />
      )}
      <SelectField
        label={t('Завершать после тишины')}
        value={form.idleMinutes}
        options={createTimeOptions(idleMinutes, form.idleMinutes, '{value0} мин')}
        onChange={(idleMinutes) => onChange({ idleMinutes })}
      />
    </div>
  );
}
