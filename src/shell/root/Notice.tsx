import type { EngineState } from '../engineState/types';
import { useStore } from '../kit/useStore';
import { AppToast } from '../theme/AppToast';

export function Notice({ engine }: { engine: EngineState }) {
  const notice = useStore(engine, (state) => state.notice);
  return notice && <AppToast notice={notice} onClose={() => engine.setNotice(null)} />;
}
