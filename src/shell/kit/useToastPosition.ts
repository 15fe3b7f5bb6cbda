import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react';

/**
 * Returns the position of a short notice on phones. On wide screens the stylesheet sets the
 * position.
 */
export function useToastPosition(
  notice: RefObject<HTMLElement | null>,
  shown: unknown,
): CSSProperties | undefined {
  const [top, setTop] = useState<number | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new notice needs its own position
  useLayoutEffect(() => {
    const element = notice.current;
    if (!element) return;
    let end = () => {};
    let isStopped = false;
    // The code is not needed before the first notice.
    import('./toastPosition').then(
      ({ findNoticePosition, watchCoveredContent }) => {
        if (isStopped) return;
        const place = () => setTop(findNoticePosition(element));
        place();
        end = watchCoveredContent(element, place);
      },
      () => {},
    );
    return () => {
      isStopped = true;
      end();
    };
  }, [notice, shown]);
  return top === null ? undefined : { top, bottom: 'auto' };
}
