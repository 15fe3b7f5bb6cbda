const focusable = 'button:enabled, select, input, iframe, pre[tabindex]';

interface SheetEdgeProps {
  /** Where the keyboard goes on when it leaves the sheet here. */
  leadsTo: 'first' | 'last';
}

/** Keeps the keyboard in the sheet, also when it comes out of an app's frame, which tells no keys. */
export function SheetEdge({ leadsTo }: SheetEdgeProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: nothing can be done with it
    <span
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it passes the focus on at once
      tabIndex={0}
      onFocus={({ currentTarget }) => {
        const stops = [
          ...(currentTarget.parentElement?.querySelectorAll<HTMLElement>(focusable) ?? []),
        ].filter((stop) => stop.checkVisibility?.() !== false);
        stops.at(leadsTo === 'first' ? 0 : -1)?.focus();
      }}
    />
  );
}
