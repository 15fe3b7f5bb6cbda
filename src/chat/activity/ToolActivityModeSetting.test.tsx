/*
 * Checks that the radio buttons follow the stored mode, whether a click or another tab changes it.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { ToolActivityModeSetting } from './ToolActivityModeSetting';

afterEach(cleanup);

const show = (element: React.ReactElement) => render(element, { wrapper: I18nProvider });

it('a changed setting for tool activity applies at once, also from another tab', () => {
  show(<ToolActivityModeSetting />);
  // Gives the position of the checked radio: 0 is compact, 1 hidden and 2 detailed.
  const chosen = () =>
    screen.getAllByRole<HTMLInputElement>('radio').findIndex((radio) => radio.checked);
  expect(chosen()).toBe(0);
  fireEvent.click(screen.getByRole('radio', { name: /Hidden/ }));
  expect(chosen()).toBe(1);
  expect(localStorage.getItem('tolva_tool_activity_mode')).toBe('hidden');

  // Browsers send storage events only to other documents, so the test has to dispatch the event
  // itself after writing.
  const setModeInOtherTab = (mode: string) =>
    act(() => {
      localStorage.setItem('tolva_tool_activity_mode', mode);
      window.dispatchEvent(new StorageEvent('storage', { key: 'tolva_tool_activity_mode' }));
    });
  setModeInOtherTab('detailed');
  expect(chosen()).toBe(2);
  // An unknown stored value selects the default mode.
  setModeInOtherTab('nonsense');
  expect(chosen()).toBe(0);
});
