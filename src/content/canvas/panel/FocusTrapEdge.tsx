const focusableElements = 'button:enabled, select, input, iframe, pre[tabindex]';

interface FocusTrapEdgeProps {
  /** Which element of the sheet gets the focus when the user reaches this edge with the Tab key. */
  target: 'first' | 'last';
}

/**
 * An invisible element at the start or end of the sheet that keeps the keyboard focus inside. A
 * `keydown` handler is not enough, because the iframe of an app does not forward its key events.
 */
export function FocusTrapEdge({ target }: FocusTrapEdgeProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the element only passes on the focus
    <span
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the element only receives the focus to pass it on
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
