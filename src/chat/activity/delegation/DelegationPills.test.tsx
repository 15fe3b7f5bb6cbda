/*
 * Follows a teammate who works without a delegation from its pill through the dialog to its
 * thread.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../../i18n/I18nProvider';
import { makeBot } from '../../../shell/engineState/testEngine';
import { makeSteps } from '../../testing/testChat';
// Loads the lazy dialog at once, so that no test waits for it.
import './DelegationDialog';
import { DelegationPills } from './DelegationPills';

afterEach(cleanup);

const show = (element: React.ReactElement) => render(element, { wrapper: I18nProvider });

it('shows a working teammate even without a request from this thread', async () => {
  const nora = makeBot('Nora');
  const onOpenThread = vi.fn();
  // The empty list of exchanges makes the component turn the teammates into pills. The key
  // "Nora-main" has to match the thread of the bot, or the dialog would find no step.
  show(
    <DelegationPills
      exchanges={[]}
      bots={[nora]}
      teammates={[nora]}
      stepsByThread={{ 'Nora-main': makeSteps('web_search · flats') }}
      activityByThread={{}}
      onOpenThread={onOpenThread}
    />,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Nora · working…' }));
  // The lazy dialog suspends on its first render, so its text is awaited.
  expect(await screen.findByText('Searching the web')).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Open agent thread' }));
  expect(onOpenThread).toHaveBeenCalledWith('Nora', 'Nora-main');
  // Opening the thread also closes the dialog.
  expect(screen.queryByRole('dialog')).toBeNull();
});
