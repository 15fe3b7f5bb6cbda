import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { defaultGuestScopes } from '../sharePresets';
import { ComputerScopesEditor, parseScopeList } from './ComputerScopes';

it('splits a list at commas, semicolons and line breaks, without duplicates', () => {
  expect(parseScopeList('~/A; ~/B, ~/A\n', 10)).toEqual(['~/A', '~/B']);
  expect(parseScopeList('a,b,c', 2)).toEqual(['a', 'b']);
});

it('allows guests to use local AI subscriptions with a switch', () => {
  const onChange = vi.fn();
  const value = defaultGuestScopes(false);
  render(inWorkspace(<ComputerScopesEditor value={value} onChange={onChange} />));
  fireEvent.click(screen.getByRole('switch', { name: 'Local AI subscriptions' }));
  expect(onChange).toHaveBeenCalledWith({ ...value, localAi: { on: true } });
});

it('says at once that a folder of programs stays closed to guests', () => {
  const value = defaultGuestScopes(false);
  const folders = ['~/Projects', '~/.config/nvim', '~\\AppData'];
  const files = { ...value.files, on: true, folders };
  render(inWorkspace(<ComputerScopesEditor value={{ ...value, files }} onChange={vi.fn()} />));
  expect(screen.getByText(/^Guests can't open/).textContent).toBe(
    "Guests can't open ~/.config/nvim, ~\\AppData: programs keep settings and keys there.",
  );
});
