/*
 * Checks which page the settings home shows, using an engine without bots, sessions or instances.
 * The pages are opened in two ways: through `openSettings`, as a link would do it, and by clicking
 * rows. The search field tells the home page from a detail page, and the text in the header tells
 * which detail page is open.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { inWorkspace, makeWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { SettingsHome } from './SettingsHome';

/**
 * The lists are empty rather than left out because the home page reads the length of `instances`
 * and `archivedBots`.
 */
const emptyEngine = () =>
  fakeEngine({
    bots: [],
    session: null,
    cloudSession: null,
    instances: [],
    archivedBots: [],
  }).state;

afterEach(cleanup);

it('shows all settings when a link opens an unknown page', () => {
  const workspace = makeWorkspace({ engine: emptyEngine() });
  const { openSettings } = workspace.navigation;
  // Called before rendering, so this covers the initial state. The later calls cover a request
  // that arrives while the settings are already on screen.
  openSettings('from the future');
  render(inWorkspace(<SettingsHome />, workspace));
  // Queried anew each time, as the field comes and goes. `queryByRole` gives null for a missing
  // field, where `getByRole` would throw.
  const search = () => screen.queryByRole('searchbox', { name: 'Search settings' });
  expect(search()).not.toBeNull();
  act(() => openSettings('updates'));
  expect(search()).toBeNull();
  act(() => openSettings('from the future'));
  expect(search()).not.toBeNull();
});

it('opens a page that has no settings tab of its own, such as notifications', () => {
  const workspace = makeWorkspace({ engine: emptyEngine() });
  workspace.navigation.openSettings('notifications');
  render(inWorkspace(<SettingsHome />, workspace));
  expect(screen.getByText('Notifications', { selector: 'header strong' })).toBeTruthy();
});

// The second column lists the rows to click, in order: General takes two steps, through the list
// of all settings.
it.each([
  ['Language', ['Language']],
  ['General', ['All settings', 'General']],
])('gives a page the title of the row that opens it: %s', async (title, way) => {
  render(inWorkspace(<SettingsHome />, makeWorkspace({ engine: emptyEngine() })));
  for (const row of way) {
    // Matches only the start of the name, so a button whose name goes on after its title is found
    // too.
    fireEvent.click(screen.getByRole('button', { name: new RegExp(`^${row}`) }));
  }
  expect(screen.getByText(title, { selector: 'header strong' })).toBeTruthy();
  // The page is loaded lazily, so its content has to be awaited, while the header is there at
  // once.
  expect(await screen.findByText('Interface language')).toBeTruthy();
  expect(document.querySelector('[data-archive676-settings]')).not.toBeNull();
});
