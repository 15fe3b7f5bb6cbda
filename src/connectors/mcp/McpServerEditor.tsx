/*
 * Shows the form for one MCP server and holds its values until they are submitted. Each render
 * validates the values again; a problem in the main fields disables saving, while a secret without
 * a name is reported only after an attempt to save. The type decides whether the command fields
 * with environment variables or the URL with headers are shown. `SecretRows` edits the rows, but
 * they are stored here with the rest of the form.
 */
import { type FormEvent, useLayoutEffect, useRef, useState } from 'react';
import {
  hasNewOrigin,
  type McpServerForm,
  type McpTransport,
} from '../../engine/endpoints/mcpServerForm';
import { useI18n } from '../../i18n/I18nProvider';
import { addUrlScheme } from '../../shell/kit/addUrlScheme';
import { Button } from '../../shell/kit/Button';
import { bindTextField } from '../../shell/kit/bindTextField';
import { SelectField } from '../../shell/kit/SelectField';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import type { VaultOption } from '../useSkillsMcp';
import { ensureKeyRow, isNameMissing } from './formRows';
import { SecretRows } from './SecretRows';
import { MCP_FORM_ERRORS, validateMcpServerForm } from './validateMcpServerForm';
import './McpServerEditor.css';

/**
 * `as const` keeps the literal types, so the select returns a transport and not just a string. The
 * labels are passed through `t` when they are shown.
 */
const transports = [
  ['http', 'HTTP'],
  ['sse', 'SSE'],
  ['stdio', 'Команда (stdio)'],
] as const satisfies (readonly [McpTransport, string])[];

interface McpServerEditorProps {
  /**
   * Read only on the first render. To load other values, the parent must mount the form again with
   * another `key`.
   */
  initial: McpServerForm;
  /**
   * Names of the stored variables and headers, without their values.
   */
  savedKeys: string[];
  /** True while any action runs on the page, not only saving this form. */
  busy: boolean;
  isSaving: boolean;
  vaultOptions: VaultOption[];
  /** True if the form was opened to enter an API key, which then gets the focus. */
  isForKey: boolean;
  onSubmit: (form: McpServerForm) => void;
  onCancel: () => void;
}

/** Adds or edits an MCP server. Stored secrets are never shown. */
export function McpServerEditor({
  initial,
  savedKeys,
  busy,
  isSaving,
  vaultOptions,
  isForKey,
  onSubmit,
  onCancel,
}: McpServerEditorProps) {
  const { t } = useI18n();
  const element = useRef<HTMLFormElement>(null);
  // The ref keeps the result of the first render, so the row that gets the focus stays the same
  // while the user edits.
  const keyRow = useRef(isForKey ? ensureKeyRow(initial.headers) : null).current;
  // Spreading null adds nothing, so the headers are replaced only if the form was opened to enter
  // a key.
  const [form, setForm] = useState({ ...initial, ...(keyRow && { headers: keyRow.rows }) });
  /** Counts attempts to save an incomplete form. Missing names are marked after the first one. */
  const [saveAttempts, setSaveAttempts] = useState(0);
  // An existing server has a name, which is then locked because updates address the server by it.
  const isEdit = savedKeys.length > 0 || initial.name !== '';
  const isProgram = form.type === 'stdio';
  const problem = validateMcpServerForm(form);
  const kind = isProgram ? 'env' : 'headers';
  // With a new origin no name counts as saved, so the rows stop telling the user that an empty
  // field keeps the stored value.
  const reusableKeys = hasNewOrigin(form) ? [] : savedKeys;
  // Checks only the rows on screen. Rows of the other kind stay in the form but cannot block
  // saving.
  const hasMissingName = form[kind].some(isNameMissing);
  // Keeps an untouched new form from opening with an error message.
  const isTouched = [form.name, form.url, form.command].some((text) => text !== '');

  useLayoutEffect(() => {
    // A key field with `autoFocus` already has the focus when this effect runs, and it must keep
    // it. Otherwise the first usable field gets it; `:enabled` skips the locked name of an
    // existing server.
    const hasFocus = element.current?.contains(document.activeElement);
    if (!hasFocus) element.current?.querySelector<HTMLElement>('input:enabled, select')?.focus();
    element.current?.scrollIntoView?.({ block: 'nearest' });
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: focuses the first invalid field after each attempt to save
  useLayoutEffect(() => {
    // The attempt that raises the counter also marks the rows in the same render, so the attribute
    // is present by the time this runs.
    element.current?.querySelector<HTMLElement>('[aria-invalid]')?.focus();
  }, [saveAttempts]);

  const bind = bindTextField(form, setForm);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (busy || problem) return;
    // The count goes up on every failed attempt, not just the first, so that the focus returns to
    // the invalid field each time.
    if (hasMissingName) setSaveAttempts(saveAttempts + 1);
    else onSubmit(form);
  };

  // HTTP and SSE both use headers, so switching between them keeps `SecretRows` mounted. Switching
  // to or from stdio changes its `key` and resets its focus state. The URL's blur handler updates
  // from the latest form, so it cannot overwrite an edit made since the last render.
  return (
    <form
      ref={element}
      className="mcp-editor"
      data-mcp-r12-form={isEdit ? 'edit' : 'new'}
      onSubmit={submit}
    >
      <div className="mcp-editor__pair">
        <TextField
          label={t('Название')}
          placeholder="my-tools"
          autoComplete="off"
          spellCheck={false}
          maxLength={32}
          disabled={isEdit}
          value={form.name}
          onChange={(event) => setForm({ ...form, name: event.target.value.toLowerCase() })}
        />
        <SelectField
          label={t('Тип')}
          value={form.type}
          options={transports.map(([type, label]) => [type, t(label)])}
          onChange={(type) => setForm({ ...form, type })}
        />
      </div>
      {isProgram ? (
        <div className="mcp-editor__pair">
          <TextField
            label={t('Команда')}
            placeholder="npx"
            autoComplete="off"
            spellCheck={false}
            {...bind('command')}
          />
          <TextField
            label={t('Аргументы')}
            placeholder="-y @example/mcp-server"
            autoComplete="off"
            spellCheck={false}
            {...bind('args')}
          />
        </div>
      ) : (
        <TextField
          label="URL"
          inputMode="url"
          placeholder="https://example.com/mcp"
          autoComplete="off"
          spellCheck={false}
          {...bind('url')}
          onBlur={() => setForm((last) => ({ ...last, url: addUrlScheme(last.url) }))}
        />
      )}
      <SecretRows
        key={kind}
        kind={kind}
        rows={form[kind]}
        showErrors={saveAttempts > 0}
        savedKeys={reusableKeys}
        vaultOptions={vaultOptions}
        focusIndex={keyRow?.at ?? null}
        onChange={(rows) => setForm({ ...form, [kind]: rows })}
      />
      {problem && isTouched && (
        <p className="form-error" data-mcp-r12-invalid={problem}>
          {t(MCP_FORM_ERRORS[problem])}
        </p>
      )}
      <div className="settings-card__actions">
        <Button type="submit" variant="primary" disabled={busy || problem !== null}>
          {isSaving && <Spinner />}
          {isEdit ? t('Сохранить') : t('Добавить (выключенным)')}
        </Button>
        <Button disabled={busy} onClick={onCancel}>
          {t('Отмена')}
        </Button>
      </div>
    </form>
  );
}
