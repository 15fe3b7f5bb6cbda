/*
 * Draws one line for each secret, with a name, a value and, if the Vault has entries, a choice of
 * a Vault item. The rows belong to the parent: each edit builds a new array and passes it to
 * `onChange`, and the result comes back through `rows`. Only the index of the row to focus is kept
 * here. A Vault item is stored in the same `value` field as typed text and is recognized by its
 * prefix.
 */
import { Plus, X } from 'lucide-react';
import { useId, useState } from 'react';
import { type McpFormRow, VAULT_PREFIX } from '../../engine/endpoints/mcpServerForm';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { SelectBox } from '../../shell/kit/SelectBox';
import type { VaultOption } from '../useSkillsMcp';
import { hasKeyRow, isNameMissing, KEY_HEADER, updateRow } from './formRows';

interface SecretRowsProps {
  /**
   * Sets the labels and decides whether `updateRow` may fill in a header name.
   */
  kind: 'headers' | 'env';
  rows: McpFormRow[];
  /** Whether to mark rows that cannot be saved. */
  showErrors: boolean;
  /** Names with a stored value. An empty field keeps that value. */
  savedKeys: string[];
  /**
   * If empty, the rows have no Vault select.
   */
  vaultOptions: VaultOption[];
  /** Index of the row whose value gets the focus. */
  focusIndex: number | null;
  /**
   * Receives the complete new list, not just the changed row.
   */
  onChange: (rows: McpFormRow[]) => void;
}

/**
 * Edits headers or environment variables. Their values are typed, kept or taken from the Vault,
 * and never shown again.
 */
export function SecretRows({
  kind,
  rows,
  showErrors,
  savedKeys,
  vaultOptions,
  focusIndex,
  onChange,
}: SecretRowsProps) {
  const { t } = useI18n();
  const id = useId();
  // `focusIndex` only sets the start value; a later change of the prop has no effect.
  const [focused, setFocused] = useState(focusIndex);
  const isHeaders = kind === 'headers';
  const hasKey = hasKeyRow(rows);
  const title = isHeaders ? t('Заголовки') : t('Переменные окружения');
  // `updateRow` may change more than `part`: a value typed into a headers row without a name can
  // also give it the name Authorization.
  const change = (index: number, part: Partial<McpFormRow>) =>
    onChange(updateRow(rows, index, part, kind));
  const addKey = () => {
    // The current length is the index that the new row will have. With two rows, the new one is at
    // index 2, and its value field takes the focus when it mounts.
    setFocused(rows.length);
    onChange([...rows, { key: KEY_HEADER, value: '' }]);
  };

  const renderValue = ({ key, value }: McpFormRow, index: number) => {
    // A Vault reference is shown as a label, so its id never appears in an editable field.
    if (value.startsWith(VAULT_PREFIX)) {
      // The item may be absent from the options. A general label is shown then, and the reference
      // stays in the row.
      const item = vaultOptions.find((option) => VAULT_PREFIX + option.id === value);
      return (
        <span className="mcp-secrets__vault">
          {t('Из Vault: {value0}', { value0: item?.label ?? t('сохранённый ключ') })}
        </span>
      );
    }
    // `autoFocus` works only when the input mounts, so later renders do not pull the focus back
    // while the user types elsewhere. The placeholder promises to keep a stored value only if the
    // row's name matches a saved key exactly.
    return (
      <input
        className="text-input"
        type="password"
        autoComplete="new-password"
        // biome-ignore lint/a11y/noAutofocus: the row was opened to fill in this field
        autoFocus={index === focused}
        aria-label={`${key || title} · ${t('значение')}`}
        placeholder={savedKeys.includes(key) ? t('сохранено · оставьте пустым') : t('значение')}
        value={value}
        onChange={(event) => change(index, { value: event.target.value })}
      />
    );
  };

  // Rows are keyed by position because they have no id. Keyed by name, a row would mount again on
  // each typed letter and lose the focus. Choosing manual entry in the select clears the Vault
  // reference and brings the input back.
  const renderRow = (row: McpFormRow, index: number) => {
    // A row without a value may lack a name too; only a value that has no name is an error.
    const hasNameError = showErrors && isNameMissing(row);
    return (
      <div key={index} className="mcp-secrets__row">
        <input
          className="text-input"
          autoComplete="off"
          spellCheck={false}
          aria-label={`${title} · ${index + 1}`}
          aria-invalid={hasNameError || undefined}
          aria-describedby={hasNameError ? `${id}-${index}` : undefined}
          placeholder={isHeaders ? KEY_HEADER : 'API_TOKEN'}
          value={row.key}
          onChange={(event) => change(index, { key: event.target.value })}
        />
        {renderValue(row, index)}
        {vaultOptions.length > 0 && (
          <SelectBox
            aria-label={`${row.key || title} · ${t('Взять из Vault')}`}
            value={row.value.startsWith(VAULT_PREFIX) ? row.value : ''}
            onChange={(event) => change(index, { value: event.target.value })}
          >
            <option value="">{t('Ввести вручную')}</option>
            {vaultOptions.map((option) => (
              <option key={option.id} value={VAULT_PREFIX + option.id}>
                {option.label}
              </option>
            ))}
          </SelectBox>
        )}
        <IconButton
          label={t('Убрать строку из формы')}
          onClick={() => onChange(rows.filter((_, at) => at !== index))}
        >
          <X aria-hidden="true" />
        </IconButton>
        {hasNameError && (
          <p id={`${id}-${index}`} className="field__error" role="alert">
            {t('Напишите, как называется это значение.')}
          </p>
        )}
      </div>
    );
  };

  // The button for a key is offered only for headers and only while no row holds one, so it cannot
  // add a second. The hint changes at the same moment, from how to add a key to where to type it.
  return (
    <fieldset className="mcp-secrets">
      <legend>
        {title} · {t('значения скрыты')}
      </legend>
      {isHeaders && (
        <p className="field__hint">
          {hasKey
            ? t('Ключ впишите справа от Authorization. Слово Bearer можно не писать.')
            : t('Если сервер просит ключ или токен, добавьте его здесь.')}
        </p>
      )}
      {rows.map(renderRow)}
      <div className="settings-card__actions">
        {isHeaders && !hasKey && (
          <Button size="sm" onClick={addKey}>
            <Plus size={14} aria-hidden="true" />
            {t('Добавить ключ')}
          </Button>
        )}
        <Button size="sm" onClick={() => onChange([...rows, { key: '', value: '' }])}>
          <Plus size={14} aria-hidden="true" />
          {t('Добавить строку')}
        </Button>
      </div>
    </fieldset>
  );
}
