import type { KeyboardEvent } from 'react';

const steps: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };
const edgeIndexes: Record<string, number> = { Home: 0, End: -1 };

/**
 * The key handler of an element with the role "tablist". The arrow keys choose the next or the
 * previous tab and continue at the other end. Home and End choose the first and the last tab.
 */
export function handleTabListKey(event: KeyboardEvent<HTMLElement>): void {
  const step = steps[event.key];
  const edgeIndex = edgeIndexes[event.key];
  if (step === undefined && edgeIndex === undefined) return;
  event.preventDefault();
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]:enabled')];
  const current = tabs.findIndex((tab) => tab.getAttribute('aria-selected') === 'true');
  const next = tabs.at(edgeIndex ?? (current + (step ?? 0)) % tabs.length);
  next?.focus();
  next?.click();
}
