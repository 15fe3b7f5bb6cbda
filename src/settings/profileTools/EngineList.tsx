/*
 * Picks one of four outputs in a fixed order: the error, the rows, the loading skeleton, then the
 * empty text.
 */
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Skeleton } from '../../shell/kit/Skeleton';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import type { ProfileData } from './useProfileData';

interface EngineListProps {
  data: ProfileData;
  isEmpty: boolean;
  empty: ReactNode;
  children: ReactNode;
}

/** Shows a list from the engine, or its error, loading or empty state. */
export function EngineList({ data, isEmpty, empty, children }: EngineListProps) {
  const { t } = useI18n();
  // An error comes first and replaces even rows that are already loaded. Its retry button calls
  // the same load.
  if (data.error) {
    return <UnavailableState description={data.error} busy={data.isLoading} onRetry={data.load} />;
  }
  // Existing rows stay on screen during a reload, so the skeleton appears only when there is
  // nothing to show yet.
  if (!isEmpty) return children;
  return data.isLoading ? <Skeleton label={t('Загружаем…')} /> : empty;
}
