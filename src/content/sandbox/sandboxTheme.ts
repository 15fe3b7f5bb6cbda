import { useSyncExternalStore } from 'react';

export type SandboxTheme = 'light' | 'dark';

const findThemedElement = (element: Element | null) => element?.closest('[data-theme]');

/** Returns the theme that applies to an element. */
export const sandboxThemeOf = (element: Element | null): SandboxTheme =>
  findThemedElement(element)?.getAttribute('data-theme') === 'light' ? 'light' : 'dark';

/**
 * Calls `onChange` when the theme around the element changes. Returns a function that stops
 * watching.
 */
export function watchTheme(element: Element, onChange: (theme: SandboxTheme) => void): () => void {
  const themedElement = findThemedElement(element);
  let lastTheme = sandboxThemeOf(element);
  const observer = new MutationObserver(() => {
    const theme = sandboxThemeOf(element);
    if (theme === lastTheme) return;
    lastTheme = theme;
    onChange(theme);
  });
  if (themedElement) observer.observe(themedElement, { attributeFilter: ['data-theme'] });
  return () => observer.disconnect();
}

const watchPage = (onChange: () => void) => watchTheme(document.documentElement, onChange);

/** Returns the theme of the page. */
export const usePageTheme = (): SandboxTheme =>
  useSyncExternalStore(watchPage, () => sandboxThemeOf(document.documentElement));
