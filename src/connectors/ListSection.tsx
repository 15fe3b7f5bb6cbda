import type { ReactNode } from 'react';
import type { ApiResult } from '../engine/callApi';
import { useI18n } from '../i18n/I18nProvider';
import { Spinner } from '../shell/kit/Spinner';
import { engineErrorLine } from './engineErrorLine';

interface ListSectionProps<Value> {
  title: ReactNode;
  action?: ReactNode;
  /** Stands above the list, whatever became of it. */
  tools?: ReactNode;
  /** Nothing while it loads. */
  result: ApiResult<Value> | null | undefined;
  /** The reason for a failure, where the page knows better words than its status. */
  explain?: (status: number) => string | null;
  /** Draws the list, or says that it is empty. */
  children: (value: Value) => ReactNode;
}

/** One of the lists of the page. When it cannot be read, the others still work. */
export function ListSection<Value>({
  title,
  action,
  tools,
  result,
  explain,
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
        <p>{explain?.(result.status) ?? engineErrorLine(result.status, result.error)}</p>
      )}
    </section>
  );
}
