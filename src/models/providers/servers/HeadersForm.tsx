/*
 * Edits the custom request headers of one model server. The stored headers become a form with a
 * switch and a list of rows, and each row reports partial changes that are merged in by its
 * position. On saving, the form first reloads the instance, then builds the request from the
 * values that `useSyncedForm` hands back. The request runs through the card's shared `server`
 * action, so its result appears in the card and it can't overlap with the other saves there.
 */
import { Plus } from 'lucide-react';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { TextField } from '../../../shell/kit/TextField';
import { useSyncedForm } from '../../../shell/kit/useSyncedForm';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { SaveButton } from './SaveButton';
import { customHeadersPayload, type HeaderRow } from './serverRules';
import type { ServerAction } from './useServerAction';

interface HeaderFieldsProps {
  row: HeaderRow;
  /**
   * Passes only the fields that changed, and the parent merges them into the row.
   */
  onChange: (change: Partial<HeaderRow>) => void;
}

/**
 * Draws one row and keeps no state of its own. Ticking the secret box hides the value and changes
 * the autocomplete hint. The placeholder about a saved value needs both `secret` and `configured`,
 * because only then does an empty field keep the stored value.
 */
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

/**
 * Used for the first render and for the reload before saving, so both have the same shape. A
 * server without stored headers gives a form that is off and has no rows.
 */
const toHeadersForm = (stored: ProviderInstance['customHeaders656']) => ({
  isOn: stored?.enabled ?? false,
  rows: (stored?.headers ?? []) as HeaderRow[],
});

interface HeadersFormProps {
  instance: ProviderInstance;
  /**
   * Comes from the card and must be the same object its other buttons use, so that they are
   * disabled together.
   */
  server: ServerAction;
}

/** The custom headers of all requests to the server. Rows without a name are not saved. */
export function HeadersForm({ instance, server }: HeadersFormProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { instanceId, customHeaders656: stored } = instance;
  const form = useSyncedForm(toHeadersForm(stored));
  const { isOn, rows } = form.form;
  const setRows = (next: HeaderRow[]) => form.change({ rows: next });
  // Builds a new list with one new row and leaves the other row objects as they are. A row is
  // identified by its position, which holds as long as rows are not removed or reordered.
  const change = (place: number, values: Partial<HeaderRow>) =>
    setRows(rows.map((row, index) => (index === place ? { ...row, ...values } : row)));
  // Reads the store again after loading, because `instance` still belongs to the render in which
  // the save began. If the server is gone from the list, the result is an empty form that is off.
  const loadSaved = async () => {
    await engine.loadSection('instances');
    const latest = engine.get().instances.find((one) => one.instanceId === instanceId);
    return toHeadersForm(latest?.customHeaders656);
  };
  // The request is built from `latest`, not from `isOn` and `rows` of this render, which may be
  // older than the reloaded headers.
  const save = () =>
    form.save(loadSaved, (latest) => {
      // Null is sent only when the switch is off and no row has a name. Named rows are still saved
      // with the switch off, so they are there when it is turned on again.
      const isSet = latest.isOn || latest.rows.some(({ name }) => name.trim() !== '');
      const customHeaders = isSet ? customHeadersPayload(latest.isOn, latest.rows) : null;
      return server.save('headers', { customHeaders }, t('Заголовки сохранены.'));
    });
  return (
    <fieldset className="parity-fieldset-656" data-r19j-custom-headers="">
      <legend>{t('Заголовки запросов')}</legend>
      <label className="provider-check">
        <input
          type="checkbox"
          checked={isOn}
          onChange={(event) => form.change({ isOn: event.target.checked })}
        />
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
