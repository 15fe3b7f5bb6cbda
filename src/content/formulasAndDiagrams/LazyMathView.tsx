import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Formula, type FormulaProps } from './Formula';

const MathView = lazyNamed(() => import('./MathView'), 'MathView');

/** Shows the TeX source of a formula until the renderer has loaded. */
export const LazyMathView = (formula: FormulaProps) => (
  <Suspense fallback={<Formula {...formula} />}>
    <MathView {...formula} />
  </Suspense>
);
