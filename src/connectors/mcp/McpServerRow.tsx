/*
 * Shows one MCP server as a list row with its state, its actions and the outcome of its last test.
 * The row keeps no state: the parent passes in the settings, the latest result and the handlers. A
 * result from this visit takes the place of the error stored with the server, and together they
 * decide which of the key and sign-in buttons appear.
 */
import { Check, X } from 'lucide-react';
import type { McpServerSettings, McpTool } from '../../engine/endpoints/mcpServerForm';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { ActionButton } from '../ActionButton';
import type { SkillsMcp } from '../useSkillsMcp';

/**
 * Outcome of a test or a sign-in attempt. The optional fields have the same names as in the server
 * settings, so the row can read them from either.
 */
export interface TestResult extends Pick<McpServerSettings, 'needsSignIn' | 'needsKey' | 'tools'> {
  ok: boolean;
  text: string;
}

/**
 * Converts the error that the engine has stored for a server to a test result. It is shown until
 * the server is tested again.
 */
const toStoredResult = ({ error, ...server }: McpServerSettings): TestResult | null =>
  error ? { ...server, ok: false, text: error } : null;

interface McpServerRowProps {
  page: SkillsMcp;
  server: McpServerSettings;
  /**
   * Undefined until the server is tested, or a sign-in reports something, while the page is open.
   */
  result: TestResult | undefined;
  onTest: () => void;
  onEdit: () => void;
  onSwitch: () => void;
  onSignIn: () => void;
  onEnterKey: () => void;
}

export function McpServerRow({
  page,
  server,
  result: latestResult,
  onTest,
  onEdit,
  onSwitch,
  onSignIn,
  onEnterKey,
}: McpServerRowProps) {
  const { t } = useI18n();
  const { name, type, command, args, url, enabled, envKeys, headerKeys } = server;
  const isProgram = type === 'stdio';
  // A fresh result hides the stored error, even if the fresh one is a success.
  const result = latestResult ?? toStoredResult(server);
  // Once there is a result, its flags replace those of the server: after a successful test without
  // flags, the key and sign-in buttons disappear even if `server.needsKey` is still set. Tools are
  // different. A failed test brings no list, so the server's known tools stay visible.
  const { needsSignIn, needsKey, tools = server.tools ?? [] } = result ?? server;
  // The `action` strings must equal the ids that `McpServers` passes to `run` and `act`.
  // `McpServers` also finds the row by its data attribute and focuses its first button, so the
  // button order decides where the focus lands: the key button, then sign-in, then the test.
  // Secrets appear as names followed by dots.
  return (
    <Row
      as="li"
      className={enabled ? undefined : 'is-off'}
      data-mcp-r12-row={name}
      isMultiline
      title={
        <>
          <strong>{name}</strong> · {isProgram ? t('команда') : type.toUpperCase()}
        </>
      }
      note={isProgram ? [command, ...args].filter(Boolean).join(' ') : url}
      facts={[...envKeys, ...headerKeys].map((key) => `${key}: •••`).join(' · ')}
      aside={<Pill tone={enabled ? 'success' : 'muted'}>{enabled ? t('Вкл.') : t('Выкл.')}</Pill>}
      actions={
        <>
          {needsKey && (
            <ActionButton page={page} label={t('Ввести ключ')} name={name} onClick={onEnterKey} />
          )}
          {needsSignIn && (
            <ActionButton
              page={page}
              label={t('Войти')}
              name={name}
              action={`sign-in:${name}`}
              onClick={onSignIn}
            />
          )}
          <ActionButton
            page={page}
            label={t('mig.check')}
            name={name}
            action={`test:${name}`}
            onClick={onTest}
          />
          <ActionButton page={page} label={t('Изменить')} name={name} onClick={onEdit} />
          <ActionButton
            page={page}
            label={enabled ? t('Выключить') : t('Включить')}
            name={name}
            action={`mcp:${name}`}
            onClick={onSwitch}
          />
        </>
      }
    >
      {result && (
        <p role="status" className="mcp-test" data-mcp-r12-test-result={result.ok ? 'ok' : 'fail'}>
          {result.ok ? <Check aria-hidden="true" /> : <X aria-hidden="true" />}
          {result.text}
        </p>
      )}
      {tools.length > 0 && <ToolList tools={tools} />}
    </Row>
  );
}

/** Lists the server's tools with the descriptions that it provides. */
function ToolList({ tools }: { tools: McpTool[] }) {
  // Tools are keyed by name, so names must be unique within a server. `translate="no"` stops
  // browser translation from changing the names.
  const { t } = useI18n();
  return (
    <details className="mcp-tools">
      <summary>{t('Что умеет: {value0}', { value0: tools.length })}</summary>
      <dl>
        {tools.map(({ name, description }) => (
          <div key={name}>
            <dt translate="no">{name}</dt>
            <dd>{description || t('Без описания')}</dd>
          </div>
        ))}
      </dl>
    </details>
  );
}
