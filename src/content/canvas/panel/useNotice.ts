import { useCallback, useEffect, useState } from 'react';

/** One line of text that goes by itself; a new one takes its place. */
export function useNotice(): [notice: string, notify: (text: string) => void] {
  const [notice, setNotice] = useState({ text: '' });
  useEffect(() => {
    if (!notice.text) return;
    const timer = window.setTimeout(() => setNotice({ text: '' }), 4500);
    return () => window.clearTimeout(timer);
  }, [notice]);
  return [notice.text, useCallback((text) => setNotice({ text }), [])];
}
