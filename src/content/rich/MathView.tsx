import { memo, useLayoutEffect, useRef } from 'react';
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
  const place = useRef<HTMLSpanElement>(null);
  const html = useFormula(place, tex, display);
  useLayoutEffect(() => {
    const formula = place.current;
    // One that is too wide scrolls, which the keyboard must reach.
    if (display && html && formula && formula.scrollWidth > formula.clientWidth) {
      formula.tabIndex = 0;
    }
  }, [html, display]);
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
