/*
 * Renders the helper model settings on a real settings store whose engine calls are mocked, and
 * gives tests short ways to reach one card and act in it. A test awaits `show` first, then picks a
 * card by its heading and passes it to the input and button helpers. The returned mocks tell which
 * requests a change caused.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { normalizeConfig } from '../../engine/records/config';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { HelperSettings } from '../providers/AiModelsSettings';

/** Shows the settings of the helper models. The mocked engine responds with `config`. */
export async function show(config: object, catalogue = { images: [{}], videos: [{}] } as object) {
  const { api, method } = fakeClient();
  const engine = { ...fakeEngine({ bots: [], instances: [], sectionErrors: {} }).state, api };
  const settingsStore = createSettingsStore(engine as never, api);
  // Reads and both kinds of save respond with the same config, so a save never changes what the
  // engine reports afterwards.
  const respond = async () => normalizeConfig(config);
  method('getConfig').mockImplementation(respond);
  const save = method('patchConfig').mockImplementation(respond);
  const put = method('putConfig').mockImplementation(respond);
  method('getVoices').mockResolvedValue([]);
  method('getMediaCatalog656').mockResolvedValue(catalogue);
  // The mocks must be in place before this call, because it already reads the config through them.
  await settingsStore.loadConfig();
  render(inWorkspace(<HelperSettings />, { engine: engine as never, settingsStore }));
  await act(async () => {});
  return { method, save, put };
}

export const card = (name: string) => {
  // The heading only finds the card. Queries then stay inside it, so equal labels in other cards
  // do not match.
  const found = screen.getByRole('heading', { name }).closest<HTMLElement>('.advanced-card');
  return within(found as HTMLElement);
};
export type Card = ReturnType<typeof card>;
export const type = (where: Card, label: string | RegExp, value: string) =>
  fireEvent.change(where.getByLabelText(label), { target: { value } });
export const button = (where: Card, name: string, index = 0) =>
  where.getAllByRole<HTMLButtonElement>('button', { name })[index] as HTMLButtonElement;
export const press = (where: Card, name: string, index = 0) =>
  act(async () => fireEvent.click(button(where, name, index)));

export const image = {
  provider: 'openai',
  providerName: 'OpenAI',
  model: 'gpt-image',
  label: 'GPT Image',
};
