import { Suspense } from 'react';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';

const AppToast = lazyNamed(() => import('../theme/AppToast'), 'AppToast');

export function Notice() {
  const { engine } = useWorkspace();
  const notice = useStore(engine, (state) => state.notice);
  return (
    <Suspense fallback={null}>
      {notice && <AppToast notice={notice} onClose={() => engine.setNotice(null)} />}
    </Suspense>
  );
}
