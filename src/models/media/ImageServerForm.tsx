import { type FormEvent, useState } from 'react';
import type { ModelConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { ServerAddressField } from '../../shell/kit/ServerAddressField';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { CardActions } from '../CardActions';
import { SecretField } from '../formFields';
import { useSyncedForm } from '../useSyncedForm';
import { isServerAddress } from './mediaModels';

interface ImageServerFormProps {
  image: ModelConfig['image'];
  running: string | null;
  onSave: (fields: object) => Promise<boolean>;
}

/** Connects the user's own server for image generation. */
export function ImageServerForm({ image, running, onSave }: ImageServerFormProps) {
  const { t } = useI18n();
  const { form, isSaved, edit, setSaved } = useSyncedForm({
    url: image.customUrl,
    model: image.customModel,
  });
  const [key, setKey] = useState('');
  const save = async (event: FormEvent) => {
    event.preventDefault();
    const customApiKey = key.trim();
    const isDone = await onSave({
      customUrl: form.url.trim(),
      customModel: form.model.trim(),
      ...(customApiKey && { customApiKey }),
    });
    setKey('');
    setSaved(isDone);
  };
  return (
    <form onSubmit={save}>
      <fieldset data-r19j-image-custom="">
        <legend>{t('Свой сервер картинок')}</legend>
        <div className="advanced-card__pair">
          <ServerAddressField
            label={t('Адрес API')}
            placeholder="https://…/v1"
            value={form.url}
            onValue={(url) => edit({ url })}
          />
          <TextField
            label={t('Модель')}
            maxLength={120}
            spellCheck={false}
            value={form.model}
            onChange={({ target }) => edit({ model: target.value })}
          />
        </div>
        <SecretField
          label={t('API-ключ')}
          placeholder={image.customKeyConfigured ? t('Ключ сохранён') : ''}
          value={key}
          onChange={setKey}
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
