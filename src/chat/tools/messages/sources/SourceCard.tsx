/*
 * Shows one numbered source as a list item: a link that opens in a new tab, and beside it a button
 * that copies the address. It has to be rendered inside a list.
 */
import { Check, Copy } from 'lucide-react';
import { writeClipboardText } from '../../../../content/clipboard';
import type { LinkSource } from '../../../../content/markdown/copy/linkSources';
import { HostMonogram } from '../../../../content/markdown/links/HostMonogram';
import { urlDisplayPath } from '../../../../content/markdown/links/hosts';
import { useI18n } from '../../../../i18n/I18nProvider';
import { useTransientValue } from '../../../../shell/kit/useTransientValue';

export function SourceCard({ source, number }: { source: LinkSource; number: number }) {
  const { t } = useI18n();
  // Set after a successful copy. While it is set, the button shows the check mark and the other
  // label.
  const [copied, showCopied] = useTransientValue<'link'>(1400);
  const { url, host, label } = source;
  // May be empty, and then the card has no path line.
  const path = urlDisplayPath(url);
  const copy = async () => {
    // The confirmation depends on the result, so a copy that fails leaves the button as it was.
    if (await writeClipboardText(url)) showCopied('link');
  };
  // Used as both accessible name and tooltip, so the two change together.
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
