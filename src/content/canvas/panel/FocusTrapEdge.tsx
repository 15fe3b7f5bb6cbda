const focusableElements = 'button:enabled, select, input, iframe, pre[tabindex]';

interface FocusTrapEdgeProps {
  /** The element of the sheet that gets the focus instead. */
  target: 'first' | 'last';
}

/**
 * Keeps the keyboard focus inside the sheet. A `keydown` handler is not enough, because the
 * iframe of an app does not forward its key events.
 */
export function FocusTrapEdge({ target }: FocusTrapEdgeProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: nothing can be done with it
    <span
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it passes the focus on at once
      tabIndex={0}
      onFocus={({ currentTarget }) => {
        const elements = [
          ...(currentTarget.parentElement?.querySelectorAll<HTMLElement>(focusableElements) ?? []),
        ].filter((stop) => stop.checkVisibility?.() !== false);
        elements.at(target === 'first' ? 0 : -1)?.focus();
      }}
    />
  );
}
