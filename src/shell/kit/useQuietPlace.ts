import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react';

/** The place of a short notice on a phone; elsewhere its stylesheet knows one. */
export function useQuietPlace(
  notice: RefObject<HTMLElement | null>,
  shown: unknown,
): CSSProperties | undefined {
  const [top, setTop] = useState<number | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each notice finds its own place
  useLayoutEffect(() => {
    const element = notice.current;
    if (!element) return;
    let end = () => {};
    let isOver = false;
    // Nobody needs it before the first notice.
    import('./quietPlace').then(
      ({ findQuietPlace, watchGround }) => {
        if (isOver) return;
        const place = () => setTop(findQuietPlace(element));
        place();
        end = watchGround(element, place);
      },
      () => {},
    );
    return () => {
      isOver = true;
      end();
    };
  }, [notice, shown]);
  return top === null ? undefined : { top, bottom: 'auto' };
}
