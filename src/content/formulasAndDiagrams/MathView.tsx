import { memo, useLayoutEffect, useRef } from 'react';
import { Formula, type FormulaProps } from './Formula';
import { useFormula } from './math/useFormula';

/** Renders a TeX formula. */
export const MathView = memo(function MathView({ tex, display }: FormulaProps) {
  const element = useRef<HTMLSpanElement>(null);
  const html = useFormula(element, tex, display);
  useLayoutEffect(() => {
    const formula = element.current;
    // Wide formulas scroll, so they have to be focusable for keyboard users.
    if (display && html && formula && formula.scrollWidth > formula.clientWidth) {
      formula.tabIndex = 0;
    }
  }, [html, display]);
  return <Formula tex={tex} display={display} html={html} place={element} />;
});
