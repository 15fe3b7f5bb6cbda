import { memo, useLayoutEffect, useRef } from 'react';
import { Formula, type FormulaProps } from './Formula';
import { useFormula } from './math/useFormula';

/** A formula that is typeset. */
export const MathView = memo(function MathView({ tex, display }: FormulaProps) {
  const place = useRef<HTMLSpanElement>(null);
  const html = useFormula(place, tex, display);
  useLayoutEffect(() => {
    const formula = place.current;
    // One that is too wide scrolls, which the keyboard must reach.
    if (display && html && formula && formula.scrollWidth > formula.clientWidth) {
      formula.tabIndex = 0;
    }
  }, [html, display]);
  return <Formula tex={tex} display={display} html={html} place={place} />;
});
