import { useEffect } from 'react';

const hold = (event: Event) => event.preventDefault();

/** A file that is dropped beside its place would else be opened by the browser, in place of us. */
export function useHoldPage(): void {
  useEffect(() => {
    const end = new AbortController();
    for (const name of ['dragover', 'drop']) {
      window.addEventListener(name, hold, { signal: end.signal });
    }
    return () => end.abort();
  }, []);
}
