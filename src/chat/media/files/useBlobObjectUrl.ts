import { useEffect, useEffectEvent, useState } from 'react';

interface Loaded {
  url: string | null;
  failed: boolean;
}

const nothing: Loaded = { url: null, failed: false };

/** An address for bytes that are loaded anew for each key. It ends with the key or the component. */
export function useBlobObjectUrl(load: (() => Promise<Blob>) | null, key: string): Loaded {
  const [loaded, setLoaded] = useState({ ...nothing, key });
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

  return canLoad && loaded.key === key ? loaded : nothing;
}
