/*
 * Takes an API key, and for some providers an address, and stores them in one of two places. An
 * instance with a key section is saved through the settings store, and one without is patched
 * directly. A key can be tested first where its section supports that, but saving does not require
 * it. After a successful save the form calls apply() and then closes.
 */
import { type FormEvent, useState } from 'react';
import { patchInstance, testProviderKey } from '../../../engine/endpoints/providers';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { ServerAddressField } from '../../../shell/kit/ServerAddressField';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isInstanceReady } from '../../instances';
import {
  hasSavedKey,
  isKeyTestable,
  isWebAddress,
  keySectionOfInstance,
  providerKeyPayload,
} from '../keySections';
import type { ConnectionMethodProps } from './connectionMethod';
import { KeyField } from './KeyField';

/** Connects a provider with an API key, and a custom server also with its address. */
export function KeyForm({ instance, action, apply, onClose }: ConnectionMethodProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const { instanceId } = instance;
  const section = keySectionOfInstance(instance);
  const isReplacing = useStore(settingsStore, ({ config }) => hasSavedKey(config, section));
  const [typedKey, setKey] = useState('');
  const [typedUrl, setUrl] = useState(instance.url ?? '');
  const [verdict, setVerdict] = useState<string | null>(null);
  // Checks and requests use the trimmed values, while the fields keep what was typed.
  const [key, url] = [typedKey.trim(), typedUrl.trim()];
  const { running, run, setError } = action;
  const isBusy = running !== null;
  const isCustomServer = instance.access === 'custom';
  // A custom server that already works may be saved with an empty key, for example to change only
  // its address. The patch then has no apiKey at all.
  const keepsKey = isCustomServer && isInstanceReady(instance);
  const needsUrl = isCustomServer || section === 'openaiCompat';
  const isComplete = (!needsUrl || isWebAddress(url)) && (keepsKey || key !== '');

  const test = () =>
    run('keyTest', async () => {
      setVerdict(null);
      // Spreading an empty string adds nothing, so the url field is left out when there is no
      // address.
      const fields = { provider: section, key, ...(url && { url }) };
      const { ok, check, reason } = await testProviderKey(engine.api, fields);
      if (ok) return setVerdict(check || t('Провайдер принял ключ. Теперь сохраните его.'));
      const reasonText = reason || t('провайдер отклонил ключ');
      setError(t('Ключ не прошёл проверку: {value0}', { value0: reasonText }));
    });

  const save = async (event: FormEvent) => {
    event.preventDefault();
    const isSaved = await run('keySave', async () => {
      if (section) {
        const payload = providerKeyPayload({ section, key, url, isReplacing });
        await settingsStore.saveProviderConfig(payload);
      } else await patchInstance(engine.api, instanceId, { url, ...(key && { apiKey: key }) });
      // Not awaited, so slow voice or media lists do not hold up the connection. They are loaded
      // again because the new key may change them.
      void settingsStore.loadVoices();
      void settingsStore.loadMediaModels();
      await apply();
    });
    // Runs after a failure as well, so the key does not stay in the field. The user has to enter
    // it again to retry.
    setKey('');
    if (isSaved) onClose();
  };

  return (
    <form className="provider-part" data-provider-api={instanceId} onSubmit={save}>
      {!isInstanceReady(instance) && (
        <>
          <h3>{t('Подключить по API-ключу')}</h3>
          <p>{t('Ключ уходит прямо в движок и не попадает в журнал.')}</p>
        </>
      )}
      {needsUrl && (
        <ServerAddressField
          label={t('Адрес API, совместимого с OpenAI')}
          placeholder="https://…/v1"
          value={typedUrl}
          onValue={(url) => {
            // A verdict is valid only for the address and key that were tested, so an edit of
            // either one removes it.
            setUrl(url);
            setVerdict(null);
          }}
        />
      )}
      <KeyField
        label={t('API-ключ')}
        value={typedKey}
        isReplacing={isReplacing}
        hint={
          keepsKey &&
          t(
            'Оставьте пустым, чтобы сохранить прежний ключ. На другой адрес он не уходит: там введите ключ снова.',
          )
        }
        onChange={(next) => {
          setKey(next);
          setVerdict(null);
        }}
      />
      {verdict && (
        <p className="provider-good" role="status">
          {verdict}
        </p>
      )}
      <div className="provider-actions">
        {section && isKeyTestable(section) && (
          <Button disabled={isBusy || !key || (needsUrl && !url)} onClick={test}>
            {running === 'keyTest' && <Spinner />}
            {t('Проверить ключ')}
          </Button>
        )}
        <Button variant="primary" type="submit" disabled={isBusy || !isComplete}>
          {running === 'keySave' && <Spinner />}
          {t('Сохранить и подключить')}
        </Button>
      </div>
    </form>
  );
}
