import { Plus, X } from 'lucide-react';
import { type McpFormRow, VAULT_PREFIX } from '../../engine/endpoints/mcpServerForm';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import type { VaultOption } from '../useSkillsMcp';

interface SecretRowsProps {
  title: string;
  keyExample: string;
  rows: McpFormRow[];
  /** An empty value of theirs stays as it is stored. */
  savedKeys: string[];
  vaultOptions: VaultOption[];
  onChange: (rows: McpFormRow[]) => void;
}

/** Names with values that nobody sees again: typed, kept, or taken from the vault. */
export function SecretRows({
  title,
  keyExample,
  rows,
  savedKeys,
  vaultOptions,
  onChange,
}: SecretRowsProps) {
  const { t } = useI18n();
  const change = (index: number, part: Partial<McpFormRow>) =>
    onChange(rows.map((row, at) => (at === index ? { ...row, ...part } : row)));

  const drawValue = ({ key, value }: McpFormRow, index: number) => {
    if (value.startsWith(VAULT_PREFIX)) {
      const item = vaultOptions.find(({ id }) => VAULT_PREFIX + id === value);
      return (
        <span className="mcp-secrets__vault">
          {t('Из Vault: {value0}', { value0: item?.label ?? t('сохранённый ключ') })}
        </span>
      );
    }
    return (
      <input
        className="text-input"
        type="password"
        autoComplete="new-password"
        aria-label={`${key || title} · ${t('значение')}`}
        placeholder={savedKeys.includes(key) ? t('сохранено · не вводите') : t('значение')}
        value={value}
        onChange={(event) => change(index, { value: event.target.value })}
      />
    );
  };

  return (
    <fieldset className="mcp-secrets">
      <legend>
        {title} · {t('значения скрыты')}
      </legend>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row is nothing but its place and its texts
        <div key={index} className="mcp-secrets__row">
          <input
            className="text-input"
            autoComplete="off"
            spellCheck={false}
            aria-label={`${title} · ${index + 1}`}
            placeholder={keyExample}
            value={row.key}
            onChange={(event) => change(index, { key: event.target.value })}
          />
          {drawValue(row, index)}
          {vaultOptions.length > 0 && (
            <select
              className="text-input"
              aria-label={`${row.key || title} · ${t('Взять из Vault')}`}
              value={row.value.startsWith(VAULT_PREFIX) ? row.value : ''}
              onChange={(event) => change(index, { value: event.target.value })}
            >
              <option value="">{t('Ввести вручную')}</option>
              {vaultOptions.map(({ id, label }) => (
                <option key={id} value={VAULT_PREFIX + id}>
                  {label}
                </option>
              ))}
            </select>
          )}
          <IconButton
            label={t('Убрать строку из формы')}
            onClick={() => onChange(rows.filter((_, at) => at !== index))}
          >
            <X aria-hidden="true" />
          </IconButton>
        </div>
      ))}
      <Button size="sm" onClick={() => onChange([...rows, { key: '', value: '' }])}>
        <Plus size={14} aria-hidden="true" />
        {t('Добавить строку')}
      </Button>
    </fieldset>
  );
}
