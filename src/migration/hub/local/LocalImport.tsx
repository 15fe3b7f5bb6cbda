import type { EngineClient } from '../../../engine/client/EngineClient';
import { getGrokConnector } from '../../../engine/endpoints/setupImport';
import { EngineError } from '../../../engine/errors';
import { useAnswer } from '../../../shell/kit/useAnswer';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { LocalSearch } from './LocalSearch';

/** An engine that never looks at its own computer has no such address. The link is asked for, for it
 * is known without a search. */
async function offersSearch(api: EngineClient): Promise<boolean> {
  try {
    await getGrokConnector(api);
    return true;
  } catch (error) {
    return !(error instanceof EngineError && error.status === 404);
  }
}

/** What can be brought over from the computer of the engine. */
export function LocalImport() {
  const { engine } = useWorkspace();
  const { answer } = useAnswer('local', () => offersSearch(engine.api));
  return answer ? <LocalSearch /> : null;
}
