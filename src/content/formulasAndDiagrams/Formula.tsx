import type { Ref } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import './Formula.css';

export interface FormulaProps {
  tex: string;
  /** Whether the formula is a block of its own instead of inline. */
  display: boolean;
}

/** Shows the TeX source of a formula until its HTML is available. */
export function Formula({
  tex,
  display,
  html,
  place,
}: FormulaProps & { html?: string | null; place?: Ref<HTMLSpanElement> }) {
  const { t } = useI18n();
  const dollars = display ? '$$' : '$';
  return (
    <span
      ref={place}
      className={`math-seq65 math-seq65--${display ? 'display' : 'inline'}`}
      data-math-seq65={html ? 'ready' : 'pending'}
      role="math"
      aria-label={`${t('Формула')}: ${tex}`}
    >
      {html ? (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: KaTeX escapes all text of the formula
        <span dangerouslySetInnerHTML={{ __html: html }} />
      ) : (
        <span className="math-seq65--pending">
          {dollars}
          {tex}
          {dollars}
        </span>
      )}
    </span>
  );
}
