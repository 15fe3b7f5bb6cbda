/*
 * Lists the links of a page and opens one only in two steps. A click on a link stores it as
 * pending, which shows its full address with a button to open and one to cancel. Both buttons
 * clear the pending link, so at most one question is shown at a time.
 */
import { Link2, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { httpsLinkOrNull } from './htmlSnapshot';

/** The links of a static page. A click shows the URL first, and the user confirms it. */
export function HtmlCardLinks({ links }: { links: string[] }) {
  const { t } = useI18n();
  const [pendingLink, setPendingLink] = useState<string | null>(null);
  // Without links there is neither a frame nor a legend.
  if (links.length === 0) return null;

  function open() {
    const url = httpsLinkOrNull(pendingLink);
    // The new page gets no handle to this window and no referrer.
    if (url) window.open(url, '_blank', 'noopener,noreferrer');
    setPendingLink(null);
  }

  // The address is the React key of its button, so the list must not contain duplicates.
  return (
    <>
      <fieldset className="show-html-471__links">
        <legend>{t('Ссылки из HTML')}</legend>
        {links.map((link) => (
          <button key={link} type="button" onClick={() => setPendingLink(link)}>
            <Link2 size={14} strokeWidth={1.75} aria-hidden />
            <span>{link}</span>
          </button>
        ))}
      </fieldset>
      {pendingLink && (
        <div className="show-html-471__link" role="status">
          <TriangleAlert size={18} strokeWidth={1.75} aria-hidden />
          <span>
            {t('HTML просит открыть внешнюю ссылку. Проверьте адрес перед переходом.')}
            <code>{pendingLink}</code>
          </span>
          <Button size="sm" onClick={open}>
            {t('Открыть HTTPS-ссылку')}
          </Button>
          <Button size="sm" variant="ghost" onClick={() => setPendingLink(null)}>
            {t('Отмена')}
          </Button>
        </div>
      )}
    </>
  );
}
