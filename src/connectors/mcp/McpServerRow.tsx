import { Check, X } from 'lucide-react';
import type { McpServerSettings } from '../../engine/endpoints/mcpServerForm';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { ActionButton } from '../ActionButton';
import type { SkillsMcp } from '../useSkillsMcp';

export interface TestResult {
  ok: boolean;
  text: string;
  needsSignIn?: boolean;
}

interface McpServerRowProps {
  page: SkillsMcp;
  server: McpServerSettings;
  result: TestResult | undefined;
  onTest: () => void;
  onEdit: () => void;
  onSwitch: () => void;
  onSignIn: () => void;
}

export function McpServerRow({
  page,
  server,
  result,
  onTest,
  onEdit,
  onSwitch,
  onSignIn,
}: McpServerRowProps) {
  const { t } = useI18n();
  const { name, type, command, args, url, enabled, envKeys, headerKeys } = server;
  const isProgram = type === 'stdio';
  return (
    <Row
      as="li"
      className={enabled ? undefined : 'is-off'}
      data-mcp-r12-row={name}
      isLong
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
          {(result ? result.needsSignIn : server.needsSignIn) && (
            <ActionButton
              page={page}
              verb={t('Войти')}
              name={name}
              action={`sign-in:${name}`}
              onClick={onSignIn}
            />
          )}
          <ActionButton
            page={page}
            verb={t('mig.check')}
            name={name}
            action={`test:${name}`}
            onClick={onTest}
          />
          <ActionButton page={page} verb={t('Изменить')} name={name} onClick={onEdit} />
          <ActionButton
            page={page}
            verb={enabled ? t('Выключить') : t('Включить')}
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
    </Row>
  );
}
