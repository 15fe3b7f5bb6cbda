import { useState } from 'react';
import { showHiddenCharacters } from '../../engine/showHiddenCharacters';
import { useI18n } from '../../i18n/I18nProvider';
import { ShowAllButton } from '../../shell/kit/ShowAllButton';
import type { MutationIntent } from './intent';
import { allParamRows, redactedParamRows, redactUrlForDisplay } from './redact';

export const C9_IDEMPOTENCY_NOTE =
  'Ключ идемпотентности снижает риск дубля, но не гарантирует идемпотентность внешнего сервиса';

/** The request that will be sent, with its secrets redacted. */
export function MutationPayload({ intent }: { intent: MutationIntent }) {
  const { t } = useI18n();
  const { method, displayUrl, normalizedUrl, previewParams, idempotencyKey } = intent;
  const [isOpen, setOpen] = useState(false);
  const [start, all] = [redactedParamRows(previewParams), allParamRows(previewParams)];
  const isShortened = JSON.stringify(start) !== JSON.stringify(all);
  const params = isOpen ? all : start;
  const address = showHiddenCharacters(redactUrlForDisplay(displayUrl ?? normalizedUrl ?? ''));
  return (
    <section className="c9card558__payload" data-c9-payload="">
      <h4>{t('Что будет отправлено')}</h4>
      <dl>
        <dt>{t('Метод')}</dt>
        <dd data-c9-method="">{method ?? '—'}</dd>
        <dt>{t('Адрес')}</dt>
        <dd data-c9-url="">{address || '—'}</dd>
        <dt>{t('Параметры')}</dt>
        {params.length === 0 ? (
          <dd data-c9-params-empty="">{t('Без параметров')}</dd>
        ) : (
          <dd data-c9-params="">
            <dl className="c9card558__params">
              {params.map(({ key, value }) => (
                <div key={key}>
                  <dt>{key}</dt>
                  <dd>{value}</dd>
                </div>
              ))}
            </dl>
          </dd>
        )}
        <dt>{t('Ключ идемпотентности')}</dt>
        <dd data-c9-idem="">{idempotencyKey || '—'}</dd>
      </dl>
      {isShortened && <ShowAllButton isOpen={isOpen} onChange={setOpen} />}
      <p className="c9card558__note" data-c9-idem-note="">
        {t(C9_IDEMPOTENCY_NOTE)}
      </p>
    </section>
  );
}
