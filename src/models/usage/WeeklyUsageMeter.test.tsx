/*
 * Checks the text of the compact meter for a current model with usage, for one without, and for no
 * model at all. The last argument of each case is the complete text of the element that carries
 * the meter's state.
 */
import { cleanup, fireEvent } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { PlanUsage } from '../../engine/records/providerTypes';
import { claude, createParts, show } from '../testing/usageParts';
import { WeeklyUsageMeter } from './WeeklyUsageMeter';

afterEach(cleanup);

it.each<[string, PlanUsage['accounts'] | object[], object | null, string]>([
  [
    'for the account of the current model',
    [{ ...claude, weekly: { usedPercent: 40 } }],
    { driverKind: 'claudeAgent' },
    'Work · 40% used · Reset time not provided · Weekly usage',
  ],
  ['without reported usage', [], { driverKind: 'claudeAgent' }, 'Claude · Usage not reported'],
  [
    'without a current model',
    [{ ...claude, weekly: { usedPercent: 40 } }],
    null,
    'Weekly usage · 40% used · Reset time not provided · Work · Highest plan usage',
  ],
])('shows the weekly usage in a menu: %s', async (_case, accounts, model, text) => {
  const { parts } = createParts({ plan: { accounts } });
  // The meter only reads the store, so the plan usage must be loaded before it is rendered.
  await parts.settingsStore.loadPlanUsage();
  // A null model stays null, which differs from undefined for the meter. Otherwise the fields of
  // the case override the defaults.
  const active = model && { instanceId: 'x', driverKind: null, displayName: null, ...model };
  const onOpenLimits = vi.fn();
  await show(<WeeklyUsageMeter compact active={active} onOpenLimits={onOpenLimits} />, parts);
  const shown = document.querySelector('[data-weekly-state]');
  expect(shown?.textContent).toBe(text);
  if (shown) fireEvent.click(shown);
  // Only the unreported state is a button. A click on a meter with data must not open the limits.
  expect(onOpenLimits).toHaveBeenCalledTimes(accounts.length === 0 ? 1 : 0);
});
