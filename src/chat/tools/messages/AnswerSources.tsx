import { memo, useMemo } from 'react';
import { linkSources } from '../../../content/markdown/copy/linkSources';
import { useI18n } from '../../../i18n/I18nProvider';
import { SourceCard } from './sources/SourceCard';
import './sources/sources.css';

export interface AnswerSourcesProps {
  text: string;
}

/** The web pages that an answer links to. */
export const AnswerSources = memo(function AnswerSources({ text }: AnswerSourcesProps) {
  const { t } = useI18n();
  const sources = useMemo(() => linkSources(text), [text]);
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
