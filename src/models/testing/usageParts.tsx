/*
 * Builds the workspace parts for tests of the usage cards and renders an element with them. The
 * raw objects a test passes in go through the real normalizers, so the cards get records of the
 * usual shape. Tests call `createParts` first, may adjust its mocks, and then pass `parts` to
 * `show`.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import type { ProviderInstance, UsageCaps } from '../../engine/records/providerTypes';
import {
  normalizePlanUsage,
  normalizeUsageCaps,
  normalizeUsageReport,
} from '../../engine/records/usage';
import { makeBot } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';

/** Uses the real settings store with a mocked engine. */
export function createParts({
  caps = {},
  plan = { accounts: [] },
  report = {},
  instances = [],
}: {
  caps?: object;
  plan?: object;
  report?: object;
  instances?: ProviderInstance[];
} = {}) {
  const { api, method } = fakeClient();
  const bots = [makeBot('Ada'), makeBot('Max')];
  const engine = { ...fakeEngine({ bots, instances }).state, api };
  const settingsStore = createSettingsStore(engine as never, api);
  // Plays the engine's memory for the caps. Reading and saving share it, so a load after a save
  // returns the saved values.
  let stored = normalizeUsageCaps(caps);
  method('getUsage').mockResolvedValue(normalizeUsageReport(report, 'bot'));
  method('getPlanUsage').mockResolvedValue(normalizePlanUsage(plan));
  method('getUsageCaps').mockImplementation(async () => stored);
  const save = method('saveUsageCaps').mockImplementation(async (body: Partial<UsageCaps>) => {
    // Merges only the top level. A body with just `stops` keeps the stored `bots`, while a body
    // with `bots` replaces all of them.
    stored = { ...stored, ...body };
    return stored;
  });
  return { api, save, method, parts: { engine: engine as never, settingsStore } };
}

export type Parts = ReturnType<typeof createParts>['parts'];

export const show = async (element: ReactElement, parts: Parts) => {
  // The first call loads the code of the store's functions, which takes a moment. Later calls
  // respond at once.
  await parts.settingsStore.loadCaps();
  render(inWorkspace(element, parts));
  // Lets effects and promises that started with the render settle before the test looks at the
  // screen.
  await act(async () => {});
};
export const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

export const claude = { id: 'claude-1', name: 'Work', driver: 'claudeAgent' };
