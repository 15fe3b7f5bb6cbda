import { useEffect, useState } from 'react';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** What a passkey has to confirm before this preview is deleted for ever; null where there is none. */
export function usePurgeDigest(previewId: string | null): string | null {
  const { engine } = useWorkspace();
  const [found, setFound] = useState<{ previewId: string; digest: string | null } | null>(null);
  useEffect(() => {
    if (!previewId) return;
    let isWanted = true;
    const find = async () => {
      const { findStepUpDigest } = await import('../../account/passkeys/stepUp');
      return findStepUpDigest(engine.api, 'purge_storage', { previewId });
    };
    find()
      .catch(() => null)
      .then((digest) => isWanted && setFound({ previewId, digest }));
    return () => {
      isWanted = false;
    };
  }, [engine, previewId]);
  return found?.previewId === previewId ? found.digest : null;
}
