import { act, render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { normalizeConfig } from '../../engine/records/config';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { callsOf } from './callState';
import { LiveCallControl } from './LiveCallControl';

it('a voice that is connected in the settings speaks in calls at once', async () => {
  const { api, method } = fakeClient();
  const before = normalizeConfig({ tts: { provider: 'system' } });
  const surfaceStatus = { config: before } as never;
  const engine = { ...fakeEngine({ surfaceStatus }).state, api } as never;
  const settingsStore = createSettingsStore(engine, api);
  render(inWorkspace(<LiveCallControl />, { engine, settingsStore }));
  expect(callsOf(engine).get().config).toBe(before);
  method('getConfig').mockResolvedValue(normalizeConfig({ tts: { provider: 'fish' } }));
  await act(() => settingsStore.loadConfig());
  expect(callsOf(engine).get().config?.tts.provider).toBe('fish');
});
