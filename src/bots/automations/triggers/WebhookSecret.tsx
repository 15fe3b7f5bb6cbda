import { Fragment, useState } from 'react';
import type { RawRecord } from '../../../engine/records/coerce';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import './WebhookSecret.css';

interface WebhookSecretProps {
  /** The name of the webhook. */
  name: string;
  credential: RawRecord;
  /** Called when the user hides the secret. It cannot be shown again. */
  onHide: () => void;
}

/** The URL and secret with which another program calls a new webhook. */
export function WebhookSecret({ name, credential, onHide }: WebhookSecretProps) {
  const { t } = useI18n();
  const [isShown, setShown] = useState(false);
  return (
    <div className="auto590-secret" data-auto590-secret="">
      <strong>
        {t('Адрес и секрет вебхука')}
        <span>{` · ${name}`}</span>
      </strong>
      <p>{t('Скопируйте сейчас — Tolva больше их не покажет.')}</p>
      {isShown && (
        <pre data-find590-skip="">
          {Object.entries(credential).map(
            ([key, value]) =>
              typeof value === 'string' && (
                <Fragment key={key}>
                  {key}: <span>{value}</span>
                  {'\n'}
                </Fragment>
              ),
          )}
        </pre>
      )}
      <div className="auto590-secret__actions">
        {!isShown && (
          <Button size="sm" onClick={() => setShown(true)}>
            {t('mv4.show')}
          </Button>
        )}
        <Button size="sm" variant="ghost" onClick={onHide}>
          {t('Скрыть')}
        </Button>
      </div>
    </div>
  );
}
