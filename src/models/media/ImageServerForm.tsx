/*
 * Edits the address, model and key of a custom image server and saves them together. The address
 * and model start from the configuration, but the key starts empty, since the form only reads
 * whether one is configured. Submitting passes through the parent's onSave, which tracks the
 * running state and reports success, and inside it through save, which supplies the current form
 * values.
 */
import type { FormEvent } from 'react';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { ServerAddressField } from '../../shell/kit/ServerAddressField';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardActions } from '../CardActions';
import { SecretField } from '../formFields';
import { useConfigValues } from '../useConfigForm';
import { isServerAddress } from './mediaModels';

interface ImageServerFormProps {
  config: EngineConfig;
  running: string | null;
  /**
   * Resolves to false if the work failed, and submit relies on that to empty the key.
   */
  onSave: (work: () => Promise<unknown>) => Promise<boolean>;
}

/** Connects the user's own server for image generation. */
export function ImageServerForm({ config, running, onSave }: ImageServerFormProps) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // The saved key cannot be put in the field, so its placeholder says that one exists.
  const { form, isSaved, change, save } = useConfigValues(
    config,
    ({ parity656: { image } }) => ({ url: image.customUrl, model: image.customModel, key: '' }),
    [['url', 'model', 'key']],
  );
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const send = ({ url, model, key }: typeof form) => {
      // Trimming comes before the test for an empty key, so a key of spaces counts as not entered.
      const [customUrl, customModel, customApiKey] = [url.trim(), model.trim(), key.trim()];
      // The address and model are sent even when empty, which is how a saved server is cleared. An
      // empty key is left out of the payload instead. With an empty address and model and no key,
      // the payload is just customUrl "" and customModel "".
      const imageGen = { customUrl, customModel, ...(customApiKey && { customApiKey }) };
      return settingsStore.saveProviderConfig({ imageGen });
    };
    // After a failure the typed secret is removed from the field, while the address and model are
    // not touched and can be corrected.
    if (!(await onSave(() => save(send)))) change({ key: '' });
  };
  return (
    <form onSubmit={submit}>
      <fieldset data-r19j-image-custom="">
        <legend>{t('Свой сервер картинок')}</legend>
        <div className="advanced-card__pair">
          <ServerAddressField
            label={t('Адрес API')}
            placeholder="https://…/v1"
            value={form.url}
            onValue={(url) => change({ url })}
          />
          <TextField
            label={t('Модель')}
            maxLength={120}
            spellCheck={false}
            value={form.model}
            onChange={({ target }) => change({ model: target.value })}
          />
        </div>
        <SecretField
          label={t('API-ключ')}
          placeholder={config.parity656.image.customKeyConfigured ? t('Ключ сохранён') : ''}
          value={form.key}
          onChange={(key) => change({ key })}
        />
        <CardActions isBusy={running !== null} isSaved={isSaved}>
          <Button type="submit" size="sm" disabled={running !== null || !isServerAddress(form.url)}>
            {running === 'custom' && <Spinner />}
            {t('Сохранить')}
          </Button>
        </CardActions>
      </fieldset>
    </form>
  );
}
