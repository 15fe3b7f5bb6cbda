/*
 * Shows the links of an answer as a numbered row of cards, each with a link that opens in a new
 * tab and a button that copies the address. AnswerSources extracts the links from the answer's
 * text and passes each one to a SourceCard with its position. An answer without links renders
 * nothing.
 */
import { Check, Copy } from 'lucide-react';
import { memo, useMemo } from 'react';
import { writeClipboardText } from '../../../content/clipboard';
import { type LinkSource, linkSources } from '../../../content/markdown/copy/linkSources';
import { HostMonogram } from '../../../content/markdown/links/HostMonogram';
import { urlDisplayPath } from '../../../content/markdown/links/hosts';
import { useI18n } from '../../../i18n/I18nProvider';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import './AnswerSources.css';

/**
 * The number is the position in the list counted from 1, so the first source shows 1. A source
 * without a label shows its host as the title instead, and the path line is left out when the
 * display path is empty.
 */
export function SourceCard({ source, number }: { source: LinkSource; number: number }) {
  const { t } = useI18n();
  // Holds 'link' while the button shows the check mark. The 1400 is passed in milliseconds.
  const [copied, showCopied] = useTransientValue<'link'>(1400);
  const { url, host, label } = source;
  const path = urlDisplayPath(url);
  const copy = async () => {
    // The button confirms only after the write has reported success. After a failed write it keeps
    // its copy icon and label.
    if (await writeClipboardText(url)) showCopied('link');
  };
  // Used both as the accessible name and as the tooltip, so the two change together after copying.
  const copyLabel = copied ? t('Ссылка скопирована') : t('Копировать ссылку');
  return (
    <li className="source-card-seq59" data-source-card-seq59={host}>
      <a href={url} target="_blank" rel="noopener noreferrer" title={url} data-source-link-seq59="">
        <span className="source-card-seq59__top">
          <HostMonogram host={host} />
          <span>{host}</span>
          <small>{number}</small>
        </span>
        <strong>{label || host}</strong>
        {path && <span className="source-card-seq59__path">{path}</span>}
      </a>
      <button
        type="button"
        className="source-card-seq59__copy"
        aria-label={copyLabel}
        title={copyLabel}
        data-source-copy-seq59=""
        onClick={copy}
      >
        {copied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
      </button>
    </li>
  );
}

export interface AnswerSourcesProps {
  text: string;
}

/** The web pages that an answer links to. */
export const AnswerSources = memo(function AnswerSources({ text }: AnswerSourcesProps) {
  const { t } = useI18n();
  // Extracted again only when the text changes, not when the component renders for another reason,
  // such as a new language.
  const sources = useMemo(() => linkSources(text), [text]);
  // Must stay below the hooks, because React needs the same hooks to run in each render, even when
  // an answer gains its first link later. The list below uses the URL as key, so a URL should
  // occur only once in the sources.
  if (sources.length === 0) return null;
  return (
    <section
      className="sources-seq59"
      aria-label={t('Источники этого ответа')}
      data-sources-seq59={sources.length}
      data-find590-skip
    >
      <p className="sources-seq59__title">
        {t('Источники ({value0})', { value0: sources.length })}
      </p>
      <ol className="sources-seq59__rail">
        {sources.map((source, at) => (
          <SourceCard key={source.url} source={source} number={at + 1} />
        ))}
      </ol>
    </section>
  );
});
