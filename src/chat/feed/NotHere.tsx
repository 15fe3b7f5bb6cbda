import { useI18n } from '../../i18n/I18nProvider';
import { BrandMark } from '../../shell/kit/BrandMark';

/** The messages of this thread are with the engine, which is out of reach. */
export function NotHere() {
  const { t } = useI18n();
  return (
    <div className="chat-empty">
      <BrandMark />
      <h1>{t('Чат откроется, когда вернётся связь')}</h1>
      <p>{t('Ничего не потеряно. Можно писать и сейчас: сообщения уйдут сами.')}</p>
    </div>
  );
}
