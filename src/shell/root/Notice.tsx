import { Suspense } from 'react';
import type { EngineState } from '../engineState/types';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';

const AppToast = lazyNamed(() => import('../theme/AppToast'), 'AppToast');

export function Notice({ engine }: { engine: EngineState }) {
  const notice = useStore(engine, (state) => state.notice);
  return (
    <Suspense fallback={null}>
      {notice && <AppToast notice={notice} onClose={() => engine.setNotice(null)} />}
    </Suspense>
  );
}
