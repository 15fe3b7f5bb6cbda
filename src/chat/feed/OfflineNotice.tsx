import { useI18n } from '../../i18n/I18nProvider';
import { BrandMark } from '../../shell/kit/BrandMark';

/** Shown if the messages of a thread cannot load because the engine is unreachable. */
export function OfflineNotice() {
  const { t } = useI18n();
  return (
    <div className="chat-empty">
      <BrandMark />
      <h1>{t('Чат откроется, когда вернётся связь')}</h1>
      <p>{t('Ничего не потеряно. Можно писать и сейчас: сообщения уйдут сами.')}</p>
    </div>
  );
}
