import { Plus } from 'lucide-react';
import { useState } from 'react';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { TextField } from '../../../shell/kit/TextField';
import { SaveButton } from './SaveButton';
import { customHeadersPayload, type HeaderRow } from './serverRules';
import type { ServerAction } from './useServerAction';

interface HeaderFieldsProps {
  row: HeaderRow;
  onChange: (change: Partial<HeaderRow>) => void;
}

function HeaderFields({ row, onChange }: HeaderFieldsProps) {
  const { t } = useI18n();
  const { name, value, secret, configured } = row;
  return (
    <div className="parity-header-row-656">
      <TextField
        label={t('Имя заголовка')}
        placeholder="X-Api-Version"
        maxLength={128}
        autoComplete="off"
        spellCheck={false}
        value={name}
        onChange={(event) => onChange({ name: event.target.value })}
      />
      <TextField
        label={t('Значение')}
        type={secret ? 'password' : 'text'}
        autoComplete={secret ? 'new-password' : 'off'}
        placeholder={secret && configured ? t('Сохранено — оставьте пустым') : undefined}
        value={value}
        onChange={(event) => onChange({ value: event.target.value })}
      />
      <label className="provider-check">
        <input
          type="checkbox"
          checked={secret}
          onChange={(event) => onChange({ secret: event.target.checked })}
        />
        {t('Секрет')}
      </label>
    </div>
  );
}

interface HeadersFormProps {
  stored: ProviderInstance['customHeaders656'];
  server: ServerAction;
}

/** The custom headers of all requests to the server. Rows without a name are not saved. */
export function HeadersForm({ stored, server }: HeadersFormProps) {
  const { t } = useI18n();
  const [isOn, setOn] = useState(stored?.enabled ?? false);
  const [rows, setRows] = useState<HeaderRow[]>(stored?.headers ?? []);
  const change = (place: number, values: Partial<HeaderRow>) =>
    setRows(rows.map((row, index) => (index === place ? { ...row, ...values } : row)));
  const save = () => {
    const isSet = isOn || rows.some(({ name }) => name.trim() !== '');
    const customHeaders = isSet ? customHeadersPayload(isOn, rows) : null;
    return server.save('headers', { customHeaders }, t('Заголовки сохранены.'));
  };
  return (
    <fieldset className="parity-fieldset-656" data-r19j-custom-headers="">
      <legend>{t('Заголовки запросов')}</legend>
      <label className="provider-check">
        <input type="checkbox" checked={isOn} onChange={(event) => setOn(event.target.checked)} />
        {t('Отправлять свои заголовки')}
      </label>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows are only added at the end and never removed
        <HeaderFields key={index} row={row} onChange={(values) => change(index, values)} />
      ))}
      <div className="provider-actions">
        <Button
          variant="ghost"
          size="sm"
          onClick={() =>
            setRows([...rows, { name: '', value: '', secret: false, configured: false }])
          }
        >
          <Plus aria-hidden="true" />
          {t('Добавить заголовок')}
        </Button>
        <SaveButton kind="headers" server={server} data-r19j-headers-save="" onClick={save}>
          {t('Сохранить заголовки')}
        </SaveButton>
      </div>
    </fieldset>
  );
}
