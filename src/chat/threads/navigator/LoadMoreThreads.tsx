/*
 * Renders the end of a paged thread list from state that its caller owns. An error appears above
 * the button, which can be pressed again while more pages remain and no load is running.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import type { OlderThreads } from './useOlderThreads';
import './LoadMoreThreads.css';

/** Loads the next page of a thread list. */
export function LoadMoreThreads({ older }: { older: OlderThreads }) {
  const { t } = useI18n();
  const { hasMore, isLoading, error, loadMore } = older;
  return (
    <>
      {error && <FormError>{error}</FormError>}
      {hasMore && (
        <Button size="sm" className="more-threads" disabled={isLoading} onClick={loadMore}>
          {t('Загрузить ещё 40')}
        </Button>
      )}
    </>
  );
}
