/*
 * Checks a sortable table from the outside: header clicks, copied and downloaded contents, the
 * canvas event and the rendering of long tables. A table is drawn with its providers, buttons are
 * pressed by their accessible names, and the test compares the rows in the DOM or what the stubs
 * for clipboard and download received. The sort module is loaded before the first test, so that a
 * click reorders the rows at once.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { CANVAS_OPEN_EVENT } from '../canvas/openCanvas';
import { CanvasAvailableContext } from '../chatContexts';
import { downloadText } from '../code/downloadText';
import { lazySort, SortableTable } from './SortableTable';

vi.mock('../code/downloadText', () => ({ downloadText: vi.fn() }));

// Without this, the first click would only start loading the sort module, and rows read right
// after it would still be unsorted.
await lazySort.load();

const cellOf = (text: string) => ({ content: <b>{text}</b>, text });

function draw(head: string[], rows: string[][]) {
  const { container } = render(
    <I18nProvider>
      <CanvasAvailableContext value>
        <SortableTable
          head={head.map(cellOf)}
          rows={rows.map((row) => row.map(cellOf))}
          align={[]}
        />
      </CanvasAvailableContext>
    </I18nProvider>,
  );
  const readRows = () =>
    [...container.querySelectorAll('tbody tr')].map((row) =>
      [...row.children].map((cell) => cell.textContent).join(),
    );
  return { container, readRows };
}

/**
 * The rows have two, three and one cells for a header of two. The surplus cell must disappear, and
 * the missing one must become an empty cell.
 */
const flats = [['Sol', '€860'], ['Augusta', '€1,090', 'too much'], ['Bela']];
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

beforeEach(() => {
  vi.mocked(downloadText).mockClear();
});
afterEach(cleanup);

it('cycles through ascending, descending and original order on header clicks', () => {
  const { container, readRows } = draw(['Flat', 'Rent'], flats);
  const heading = screen.getByRole('columnheader', { name: 'Rent' });
  // As text, "€1,090" would come before "€860", so the expected order shows a comparison by
  // amount. The row without a rent stays last in both directions.
  const seen = [1, 2, 3].map(() => {
    press('Rent');
    return [
      heading.getAttribute('aria-sort'),
      container.querySelector('table')?.dataset.sortedSeq62,
      screen.getByRole('button', { name: 'Rent' }).title,
      ...readRows(),
    ];
  });
  expect(seen).toEqual([
    ['ascending', '1:asc', 'Sort: descending', 'Sol,€860', 'Augusta,€1,090', 'Bela,'],
    ['descending', '1:desc', 'Sort: original order', 'Augusta,€1,090', 'Sol,€860', 'Bela,'],
    ['none', 'none', 'Sort: ascending', 'Sol,€860', 'Augusta,€1,090', 'Bela,'],
  ]);
});

it('copies and downloads a table in its displayed sort order', async () => {
  const written: Record<string, string>[] = [];
  vi.stubGlobal(
    'ClipboardItem',
    class {
      constructor(readonly parts: Record<string, Promise<Blob>>) {}
    },
  );
  const write = async ([item]: { parts: Record<string, Promise<Blob>> }[]) => {
    const parts = Object.entries(item?.parts ?? {});
    written.push(
      Object.fromEntries(
        await Promise.all(parts.map(async ([type, blob]) => [type, await (await blob).text()])),
      ),
    );
  };
  vi.stubGlobal('navigator', { clipboard: { write } });
  draw(['Flat', 'Rent'], flats);
  press('Flat');
  await screen.findByRole('button', { name: 'Copy table' });
  press('Copy table');
  await screen.findByRole('button', { name: 'Copied' });
  expect(written).toEqual([
    {
      'text/plain': 'Flat\tRent\nAugusta\t€1,090\nBela\t\nSol\t€860',
      'text/html': expect.stringContaining('<th>Rent</th></tr></thead><tbody><tr><td>Augusta</td>'),
    },
  ]);

  press('CSV');
  expect(downloadText).toHaveBeenCalledWith(
    expect.stringMatching(/^tolva-table-/),
    '\ufeffFlat,Rent\r\nAugusta,"€1,090"\r\nBela,\r\nSol,€860',
    'text/csv;charset=utf-8',
  );
});

it('offers "Open in Canvas" only for large tables, and passes on the sorted rows', async () => {
  const opened = vi.fn();
  window.addEventListener(CANVAS_OPEN_EVENT, ({ detail }: CustomEventInit) => opened(detail));
  // Three rows are too few even with nine cells, while the four rows of one cell below are enough.
  draw(['a', 'b', 'c'], [['1'], ['2'], ['3']]);
  await screen.findByRole('button', { name: 'Copy table' });
  expect(screen.queryByRole('button', { name: 'Open in Canvas' })).toBeNull();
  draw(['n'], [['2'], ['1'], ['4'], ['3']]);
  press('n');
  press('Open in Canvas');
  expect(opened).toHaveBeenCalledWith({
    kind: 'table',
    code: '| n |\n| --- |\n| 1 |\n| 2 |\n| 3 |\n| 4 |',
  });
});

it('renders all 2,000 rows of a long table', async () => {
  const { readRows } = draw(
    ['n'],
    Array.from({ length: 2000 }, (_, at) => [`${at}`]),
  );
  // One column shows 1,500 rows at first. The next render doubles the limit to 3,000 cells, which
  // covers all 2,000 rows, but it comes in a transition and has to be awaited.
  await waitFor(() => expect(readRows()).toHaveLength(2000));
});
