import { memo } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useFormula } from './math/useFormula';
import './MathView.css';

/** A formula, in a line of text or in a block of its own. */
export const MathView = memo(function MathView({
  tex,
  display,
}: {
  tex: string;
  display: boolean;
}) {
  const { t } = useI18n();
  const html = useFormula(tex, display);
  const dollars = display ? '$$' : '$';
  return (
    <span
      className={`math-seq65 math-seq65--${display ? 'display' : 'inline'}`}
      data-math-seq65={html ? 'ready' : 'pending'}
      role="math"
      aria-label={`${t('Формула')}: ${tex}`}
    >
      {html ? (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes all text of the source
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
});
