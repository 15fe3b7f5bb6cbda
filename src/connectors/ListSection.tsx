import type { ReactNode } from 'react';
import type { ApiResult } from '../engine/callApi';
import { useI18n } from '../i18n/I18nProvider';
import { Spinner } from '../shell/kit/Spinner';
import { engineErrorLine } from './engineErrorLine';

interface ListSectionProps<Value> {
  title: ReactNode;
  action?: ReactNode;
  /** Shown above the list in every state, also while it loads and after an error. */
  tools?: ReactNode;
  /** Null or undefined while the list loads. */
  result: ApiResult<Value> | null | undefined;
  /** Returns an error text that is more helpful than the HTTP status, or null. */
  describeError?: (status: number) => string | null;
  /** Renders the list, or a note that it is empty. */
  children: (value: Value) => ReactNode;
}

/**
 * One of the page's lists. Each list loads on its own, so one failure does not affect the others.
 */
export function ListSection<Value>({
  title,
  action,
  tools,
  result,
  describeError,
  children,
}: ListSectionProps<Value>) {
  const { t } = useI18n();
  return (
    <section className="settings-card">
      <header className="settings-card__head skills-mcp__head">
        <h3>{title}</h3>
        {action}
      </header>
      {tools}
      {!result ? (
        <Spinner label={t('Загружаем…')} />
      ) : result.ok ? (
        children(result.value)
      ) : (
        <p>{describeError?.(result.status) ?? engineErrorLine(result.status, result.error)}</p>
      )}
    </section>
  );
}
