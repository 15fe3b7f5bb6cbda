/*
 * Checks the step button of CookingSteps by clicking through one mounted component, first without
 * and then with a link to the activity panel. The clicks build on each other, because the
 * popover's open state survives the rerender.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../../i18n/I18nProvider';
import { makeSteps } from '../../testing/testChat';
import { CookingSteps } from './CookingSteps';

afterEach(cleanup);

const show = (element: React.ReactElement) => render(element, { wrapper: I18nProvider });

it('the step list closes with its button, and links to the activity panel if there is one', () => {
  const onOpenActivity = vi.fn();
  const { rerender } = show(<CookingSteps steps={makeSteps('bash')} busy={false} />);
  const button = screen.getByRole('button', { name: '1 step' });
  fireEvent.click(button);
  // The popover is open here, so the missing link is due to the missing onOpenActivity.
  expect(screen.queryByRole('button', { name: /all activity/ })).toBeNull();
  fireEvent.click(button);
  expect(screen.queryByRole('dialog')).toBeNull();

  // The same steps gave "1 step" before, so the working label comes from `busy` alone.
  rerender(<CookingSteps steps={makeSteps('bash')} busy onOpenActivity={onOpenActivity} />);
  fireEvent.click(screen.getByRole('button', { name: 'Cooking… 1' }));
  fireEvent.click(screen.getByRole('button', { name: /all activity/ }));
  expect(onOpenActivity).toHaveBeenCalledOnce();
  expect(screen.queryByRole('dialog')).toBeNull();
});
