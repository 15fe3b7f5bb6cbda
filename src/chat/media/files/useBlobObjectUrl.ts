import { useEffect, useEffectEvent, useState } from 'react';

interface BlobUrlState {
  url: string | null;
  failed: boolean;
}

const emptyState: BlobUrlState = { url: null, failed: false };

/**
 * Loads a blob for each new key and returns an object URL for it. The URL is revoked when the key
 * changes or the component unmounts.
 */
export function useBlobObjectUrl(load: (() => Promise<Blob>) | null, key: string): BlobUrlState {
  const [loaded, setLoaded] = useState({ ...emptyState, key });
  const start = useEffectEvent(() => load?.());
  const canLoad = load !== null;

  useEffect(() => {
    if (!canLoad) return;
    let isCurrent = true;
    let url: string | null = null;
    start()?.then(
      (blob) => {
        if (!isCurrent) return;
        url = URL.createObjectURL(blob);
        setLoaded({ url, failed: false, key });
      },
      () => isCurrent && setLoaded({ url: null, failed: true, key }),
    );
    return () => {
      isCurrent = false;
      if (url) URL.revokeObjectURL(url);
    };
  }, [canLoad, key]);

  return canLoad && loaded.key === key ? loaded : emptyState;
}
