/*
 * Tests which element of a row takes a click and which attributes it carries, and how a panel
 * chooses between its error, loading, empty and filled states. The first test renders one row
 * twice with the same spies, so the click counts add up over both renders. The panel test runs
 * once per table entry and spreads that entry over the props.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { Panel } from './Panel';
import { Row } from './Row';

const show = (page: ReactNode) => render(<I18nProvider>{page}</I18nProvider>);
afterEach(cleanup);

it('separates clicks on the actions of a row from opening the row', () => {
  const open = vi.fn();
  const remove = vi.fn();
  const row = (isBusy: boolean) => (
    <Row
      as="li"
      data-device="mac"
      isSelected
      isBusy={isBusy}
      press={{ onClick: open }}
      title="Mac"
      note="Kitchen"
      actions={
        <button type="button" onClick={remove}>
          Remove
        </button>
      }
    />
  );
  const { container, rerender } = render(row(false));
  // The name is matched by its start because the note "Kitchen" is inside the same button and so
  // part of its name.
  const press = screen.getByRole('button', { name: /^Mac/, current: 'page' });
  const control = screen.getByRole('button', { name: 'Remove' });
  expect(press.contains(control)).toBe(false);
  expect(container.querySelector('li[data-device="mac"]')?.contains(control)).toBe(true);
  fireEvent.click(control);
  expect([open.mock.calls.length, remove.mock.calls.length]).toEqual([0, 1]);
  fireEvent.click(press);
  expect(open).toHaveBeenCalledOnce();

  // The count must stay at 1 after the next click, since a busy row sets `disabled` on its button.
  rerender(row(true));
  fireEvent.click(press);
  expect(open).toHaveBeenCalledOnce();
});

it('renders a row without actions as a single button, link or div', () => {
  const { container } = render(
    <>
      <Row data-way="a" title="Button" press={{ className: 'mine', onClick: () => {} }} />
      <Row data-way="b" title="Link" press={{ href: '/there' }} />
      <Row data-way="c" title="Text" />
    </>,
  );
  const found = [...container.querySelectorAll('[data-way]')];
  expect(found.map(({ tagName }) => tagName)).toEqual(['BUTTON', 'A', 'DIV']);
  // A row that is a single element carries the classes of the frame and of the clickable part
  // together, plus the class from `press`.
  expect(found[0]?.matches('.row.row__main.mine[type="button"]')).toBe(true);
  expect(screen.getByRole('link').getAttribute('href')).toBe('/there');
});

it.each([
  [{ error: 'No connection', loading: 'Loading', empty: 'Nothing' }, 'No connection'],
  [{ loading: 'Loading', empty: 'Nothing' }, ''],
  [{ empty: 'Nothing' }, 'Nothing'],
  [{ empty: false }, 'Entries'],
])('a panel shows one state at a time: %j', (state, text) => {
  const onRetry = vi.fn();
  show(
    <Panel head={{ title: 'Devices' }} tools="Filter" onRetry={onRetry} {...state}>
      Entries
    </Panel>,
  );
  const panel = screen.getByRole('heading', { name: 'Devices' }).closest('section');
  const shown = panel?.textContent ?? '';
  // The loading entry expects an empty list: none of the three texts may appear, although `empty`
  // is set as well.
  expect(['No connection', 'Nothing', 'Entries'].filter((one) => shown.includes(one))).toEqual(
    text ? [text] : [],
  );
  expect(shown).toContain('Filter');
  const retry = screen.queryByRole('button', { name: 'Retry' });
  expect(retry !== null).toBe('error' in state);
  if (retry) fireEvent.click(retry);
  expect(onRetry).toHaveBeenCalledTimes(retry ? 1 : 0);
});
