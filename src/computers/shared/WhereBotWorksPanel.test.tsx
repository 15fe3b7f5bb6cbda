/*
 * Runs the whole panel inside a fake workspace, with `fetch` replaced, and checks the binding
 * requests that its controls send. The cases cover a sequence of saves that build on each other, a
 * choice made before the computer list has arrived, and a save that the engine refuses until the
 * user confirms it with a passkey.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { WhereBotWorksPanel } from './WhereBotWorksPanel';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * Builds an online server whose label equals its id; `fields` override these defaults.
 */
const server = (computerId: string, fields: object = {}) => ({
  ...{ computerId, type: 'byo_vps', status: 'online', label: computerId },
  ...fields,
});

/** Renders the panel as its dialog does, together with the desktop card. */
function renderPanel(): void {
  // There are no bots here, so the panel finds no thread and shows no note about a pinned place.
  const { state } = fakeEngine({ bots: [], session: null, cloudSession: null });
  const api = mockEngineCalls(new EngineClient(), { getDesktopAddress: async () => null });
  const ignore = () => {};
  const callbacks = { onVps: ignore, onScreen: ignore, onAudit: ignore, onManage: ignore };
  const panel = <WhereBotWorksPanel botId="b" threadId="t" {...callbacks} />;
  render(inWorkspace(panel, { engine: Object.assign(state, { api }) }));
}

it('saves the place, the chosen server and the access level', async () => {
  // The quarantined server comes first on purpose: choosing the cloud mode has to skip `attic` and
  // bind `cellar`, the first usable one.
  const computers = [server('attic', { status: 'quarantined' }), server('cellar'), server('shed')];
  const sent = stubFetch({ body: { computers, offers: [] } });
  renderPanel();
  await screen.findByText('My server · shed');
  const radio = (name: RegExp) => screen.getByRole('radio', { name });
  expect(radio(/^Auto/).getAttribute('aria-checked')).toBe('true');
  // Five places and two access levels make seven radios. The computer rows are toggle buttons and
  // are not counted.
  expect(screen.getAllByRole('radio')).toHaveLength(7);

  // The stub also records the requests for the computer list, so these have to be filtered out
  // before counting.
  const bindings = () => sent.filter(({ path }) => path.endsWith('/binding'));
  const row = (name: RegExp) => screen.getByRole('button', { name });
  // Waits for the request and then for the radios to become enabled again. They are disabled
  // during a save, so an earlier click on the next control would be lost.
  const press = async (control: HTMLElement, count: number) => {
    fireEvent.click(control);
    await waitFor(() => expect(bindings()).toHaveLength(count));
    await waitFor(() => expect(radio(/^Auto/)).toHaveProperty('disabled', false));
  };
  await press(radio(/^Cloud computer/), 1);
  expect(row(/attic/)).toHaveProperty('disabled', true);
  await press(row(/shed/), 2);
  await press(radio(/^Full access/), 3);
  // Every save keeps what the earlier ones set: `shed` stays bound when the access level changes.
  // Only that last change is expected to carry `applyToAllThreads`.
  expect(bindings().map(({ body }) => body)).toMatchObject([
    { mode: 'cloud_computer', computerId: 'cellar', accessLevel: 'ask', botId: 'b' },
    { mode: 'cloud_computer', computerId: 'shed', accessLevel: 'ask' },
    {
      mode: 'cloud_computer',
      computerId: 'shed',
      accessLevel: 'full_access',
      applyToAllThreads: true,
    },
  ]);
});

it('finds the computer for a place that is chosen before the list is loaded', async () => {
  const list = { computers: [server('cellar')] };
  // The first request, which would load the list, never settles. Later ones reach the recording
  // stub, so the choice can succeed only if the list is requested again.
  let isFirst = true;
  const sent = stubFetch({ body: list });
  const answer = window.fetch;
  vi.stubGlobal('fetch', (...call: Parameters<typeof fetch>) => {
    const never = isFirst;
    isFirst = false;
    return never ? new Promise(() => {}) : answer(...call);
  });
  renderPanel();
  fireEvent.click(screen.getByRole('radio', { name: /^Cloud computer/ }));
  await waitFor(() =>
    expect(sent.map(({ path }) => path)).toContain('/api/computers/cellar/binding'),
  );
});

it('asks for a passkey before giving a bot full access', async () => {
  // Answers binding requests with a 403 and the code `step_up_needed`, and other requests with an
  // empty computer list.
  vi.stubGlobal('fetch', async (path: string) =>
    path.includes('/binding')
      ? Response.json({ code: 'step_up_needed' }, { status: 403 })
      : Response.json({ computers: [] }),
  );
  renderPanel();
  fireEvent.click(screen.getByRole('radio', { name: /^Full access/ }));
  expect(await screen.findByRole('dialog', { name: 'Confirm with Passkey' })).toBeTruthy();
});
