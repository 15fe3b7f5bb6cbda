import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';

const TYPING_PAUSE_MS = 500;

/** Returns those of the typed names that the engine does not know. It is asked when typing pauses. */
export function useMissingNames(
  kind: 'folders' | 'apps',
  botId: string,
  names: string[],
): string[] {
  const [missing, setMissing] = useState<string[]>([]);
  const typed = JSON.stringify(names);
  useEffect(() => {
    if (typed === '[]') return undefined;
    let isCurrent = true;
    const update = (list: string[]) => isCurrent && setMissing(list);
    const timer = setTimeout(() => {
      SharingApi.findMissing(kind, botId, JSON.parse(typed)).then(update, () => update([]));
    }, TYPING_PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [kind, botId, typed]);
  return missing.filter((name) => names.includes(name));
}
