import { AppWindow } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { OpenInCanvasButton } from '../canvas/OpenInCanvasButton';
import { HtmlCard } from './HtmlCard';
import { PageState } from './PageState';
import { pageHeight } from './pageHeight';
import './htmlCard.css';

const titleTag = /<(?:title|h1)\b[^>]{0,200}>([^<]{1,200})</i;
/** Of code that is being written only the end is in sight. */
const linesInSight = 40;

interface MadePageProps {
  kind: 'html' | 'svg';
  code: string;
  /** Whether it is still being written. */
  isOpen: boolean;
}

/** A page in the words of a bot. Its card has its place from the first line on. */
export function MadePage({ kind, code, isOpen }: MadePageProps) {
  const { t } = useI18n();
  const title = titleTag.exec(code)?.[1]?.trim();
  const height = pageHeight(code);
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
          <PageState>{t('Страница пишется…')}</PageState>
        </span>
        <span className="show-html-471__tools" inert>
          <OpenInCanvasButton kind={kind} code={code} />
        </span>
      </header>
      <div className="show-html-471__source" style={{ height }} aria-hidden>
        <pre>{code.split('\n').slice(-linesInSight).join('\n')}</pre>
      </div>
    </section>
  );
}
