/*
 * Checks which label ThinkingIndicator chooses for an activity, and that its opened step list is
 * cut to the latest steps. Both tests pass no bot, so no avatar is involved.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { I18nProvider } from '../../../i18n/I18nProvider';
import { makeSteps } from '../../testing/testChat';
import { ThinkingIndicator } from './ThinkingIndicator';

// Removes the rendered indicator after each case; otherwise getByRole would find several status
// elements.
afterEach(cleanup);

const show = (element: React.ReactElement) => render(element, { wrapper: I18nProvider });

it.each([
  ['Tolva is working', true, 'Sending message…'],
  ['Tolva is working', false, 'Mulling it over'],
  [undefined, false, 'Mulling it over'],
  ['Tolva is thinking', true, 'Tolva is thinking'],
  ['bash · cat /home/anna/letter', false, 'Running a command'],
])('the thinking indicator shows a label for the activity %j', (activity, sending, label) => {
  // Without a bot the indicator draws empty dots, so the text of the status element is exactly the
  // label.
  show(<ThinkingIndicator bot={null} activity={activity} sending={sending} steps={[]} />);
  expect(screen.getByRole('status').textContent).toBe(label);
});

it('the thinking indicator lists the latest steps and the number of earlier ones', () => {
  // With 11 steps and a limit of 8, the list must report 3 more.
  const all = makeSteps(...Array<string>(11).fill('bash · ls'));
  show(<ThinkingIndicator bot={null} activity="" sending={false} steps={all} />);
  fireEvent.click(screen.getByRole('button'));
  expect(screen.getAllByRole('listitem')).toHaveLength(8);
  expect(screen.getByText('and 3 more')).toBeTruthy();
});
