import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Formula, type FormulaProps } from './Formula';

const MathView = lazyNamed(() => import('./MathView'), 'MathView');

/** A formula that stands as it was written until all that typesets it is there. */
export const LazyMathView = (formula: FormulaProps) => (
  <Suspense fallback={<Formula {...formula} />}>
    <MathView {...formula} />
  </Suspense>
);
