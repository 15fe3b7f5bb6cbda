import type { KeyboardEvent } from 'react';

const steps: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/**
 * Moves the focus among the enabled radio buttons or tabs of a group. After the last one it
 * continues with the first.
 */
export function radioGroupArrowKeys(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget: group } = event;
  const step = steps[key];
  if (!step && key !== 'Home' && key !== 'End') return;
  const choices = [
    ...group.querySelectorAll<HTMLElement>(':is([role="radio"], [role="tab"]):enabled'),
  ];
  if (choices.length === 0) return;
  event.preventDefault();
  const place = choices.indexOf(document.activeElement as HTMLElement);
  const from = place === -1 && step === -1 ? 0 : place;
  const next = step ? from + step : key === 'Home' ? 0 : -1;
  choices.at(next % choices.length)?.focus();
}
