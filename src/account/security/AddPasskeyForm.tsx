import { type FormEvent, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { AppCodeField } from './AppCodeField';
import { Elsewhere } from './Elsewhere';
import { securityCodeText } from './securityErrors';
import type { Security } from './useSecurity';

const placeCodes = ['passkey_origin_unsupported', 'passkey_timeout'];

export function AddPasskeyForm({ security, onDone }: { security: Security; onDone: () => void }) {
  const { t } = useI18n();
  const { adding, add, isBusy, status } = security;
  const { passkeyEnabled, totpEnabled } = status?.recovery2fa ?? {};
  const [label, setLabel] = useState('');
  const [code, setCode] = useState('');
  const name = label.trim();
  const isAdding = adding.running !== null;
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (name && !isBusy && (await add(name, code.trim()))) onDone();
  };
  return (
    <form className="passkeys496__form" onSubmit={submit}>
      <TextField
        id="passkey496-label"
        label={t('Название устройства')}
        placeholder={t('Например, MacBook Pro · Touch ID')}
        maxLength={80}
        autoFocus
        disabled={isAdding}
        value={label}
        onChange={({ target }) => setLabel(target.value)}
      />
      {passkeyEnabled && totpEnabled && <AppCodeField value={code} onChange={setCode} />}
      <Button variant="primary" type="submit" disabled={!name || isBusy}>
        {isAdding && <Spinner />}
        {t('Создать Passkey')}
      </Button>
      {adding.error ? (
        <div data-passkey-add-error={adding.error}>
          <FormError>{securityCodeText(adding.error)}</FormError>
          {placeCodes.includes(adding.error) && <Elsewhere security={security} place="form" />}
        </div>
      ) : (
        <p>{t('Браузер откроет системное окно Face ID, Touch ID или Windows Hello.')}</p>
      )}
    </form>
  );
}
