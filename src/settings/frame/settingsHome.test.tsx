/*
 * Checks that SettingsHome shows its list, recognised by the search box, for an unknown page id,
 * both at the first render and after a known page was open.
 */
import { act, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { inWorkspace, makeWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { SettingsHome } from './SettingsHome';

it('shows all settings where a link leads to a page that does not exist', () => {
  const engine = fakeEngine({
    bots: [],
    session: null,
    cloudSession: null,
    instances: [],
    archivedBots: [],
  }).state;
  const workspace = makeWorkspace({ engine });
  const { openSettings } = workspace.navigation;
  openSettings('from the future');
  render(inWorkspace(<SettingsHome />, workspace));
  // Looks anew at each call, and queryByRole gives null where getByRole would throw, so the
  // absence can be checked too.
  const search = () => screen.queryByRole('searchbox', { name: 'Search settings' });
  expect(search()).not.toBeNull();
  act(() => openSettings('updates'));
  expect(search()).toBeNull();
  act(() => openSettings('from the future'));
  expect(search()).not.toBeNull();
});
