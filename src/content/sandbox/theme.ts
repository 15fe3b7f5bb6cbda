import { useSyncExternalStore } from 'react';

export type SandboxTheme = 'light' | 'dark';

const themed = (element: Element | null) => element?.closest('[data-theme]');

/** The theme that surrounds an element. */
export const sandboxThemeOf = (element: Element | null): SandboxTheme =>
  themed(element)?.getAttribute('data-theme') === 'light' ? 'light' : 'dark';

/** Tells each change of the surrounding theme from the one that was told last. */
export function watchTheme(element: Element, onChange: (theme: SandboxTheme) => void): () => void {
  const surroundings = themed(element);
  let told = sandboxThemeOf(element);
  const observer = new MutationObserver(() => {
    const theme = sandboxThemeOf(element);
    if (theme === told) return;
    told = theme;
    onChange(theme);
  });
  if (surroundings) observer.observe(surroundings, { attributeFilter: ['data-theme'] });
  return () => observer.disconnect();
}

const watchPage = (onChange: () => void) => watchTheme(document.documentElement, onChange);

/** The theme of the whole page. */
export const usePageTheme = (): SandboxTheme =>
  useSyncExternalStore(watchPage, () => sandboxThemeOf(document.documentElement));
