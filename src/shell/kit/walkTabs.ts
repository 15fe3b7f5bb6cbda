import type { KeyboardEvent } from 'react';

const steps: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };
const ends: Record<string, number> = { Home: 0, End: -1 };

/** For the element with the role "tablist": the arrows choose the next tab, round and round, Home
 * and End the first and the last. */
export function walkTabs(event: KeyboardEvent<HTMLElement>): void {
  const step = steps[event.key];
  const end = ends[event.key];
  if (step === undefined && end === undefined) return;
  event.preventDefault();
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]:enabled')];
  const now = tabs.findIndex((tab) => tab.getAttribute('aria-selected') === 'true');
  const next = tabs.at(end ?? (now + (step ?? 0)) % tabs.length);
  next?.focus();
  next?.click();
}
