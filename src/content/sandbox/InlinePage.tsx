import { AppWindow } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { OpenInCanvasButton } from '../canvas/OpenInCanvasButton';
import { estimatePageHeight } from './estimatePageHeight';
import { HtmlCard } from './HtmlCard';
import { PageStatus } from './PageStatus';
import './HtmlCard.css';

const titleTag = /<(?:title|h1)\b[^>]{0,200}>([^<]{1,200})</i;
/**
 * While code is being streamed, only this many lines at its end are rendered. The card has no
 * space for more.
 */
const visibleLineCount = 40;

interface InlinePageProps {
  kind: 'html' | 'svg';
  code: string;
  /** Whether the code is still being streamed. */
  isOpen: boolean;
}

/**
 * Shows an HTML or SVG code block of a message as a page. The card has its final height from the
 * start.
 */
export function InlinePage({ kind, code, isOpen }: InlinePageProps) {
  const { t } = useI18n();
  const title = titleTag.exec(code)?.[1]?.trim();
  const height = estimatePageHeight(code);
  if (!isOpen) {
    const payload = { html: code, ...(title && { title }) };
    return <HtmlCard {...{ payload, kind, height }} />;
  }
  const name = title || t('Интерактивная HTML-карточка');
  return (
    <section className="show-html-471" data-html-mode="writing" aria-label={name}>
      <header className="show-html-471__head">
        <AppWindow size={18} strokeWidth={1.75} aria-hidden />
        <span className="show-html-471__names">
          <strong>{name}</strong>
          <PageStatus>{t('Страница пишется…')}</PageStatus>
        </span>
        <span className="show-html-471__tools" inert>
          <OpenInCanvasButton kind={kind} code={code} />
        </span>
      </header>
      <div className="show-html-471__source" style={{ height }} aria-hidden>
        <pre>{code.split('\n').slice(-visibleLineCount).join('\n')}</pre>
      </div>
    </section>
  );
}
