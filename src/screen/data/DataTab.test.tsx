/*
 * Drives the data tab through its rendered buttons, with the three engine calls replaced by mocks.
 * Default answers are set before each test, then `open` renders the tab for bot 'b' and waits for
 * the list. The tests follow paging, an export that outlives a change of table, and failed loading
 * of the list.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine, pending } from '../../shell/stores/testing/fakes';
import { DataTab } from './DataTab';

/**
 * The comma after the type parameter is needed in a TSX file, where the bracket would otherwise be
 * read as the start of an element.
 */
const ok = <Value,>(value: Value) => ({ ok: true as const, value });
/**
 * The mocks are shared by all tests. The two reading calls get fresh answers before each test,
 * while the export gets its answer in the test that uses it.
 */
const calls = { getBotData: vi.fn(), getBotDataPage: vi.fn(), exportBotData: vi.fn() };

beforeEach(() => {
  const tables = ['sales', 'stock'].map((name) => ({ name, rows: 120, columns: 1 }));
  const card = { title: 'Notes', status: 'ready', pinned: false, updatedAt: 0 };
  const cards = [
    { ...card, id: 'c_1', kind: 'text' },
    { ...card, id: 'c_2', kind: 'table', title: 'Best days' },
  ];
  calls.getBotData.mockResolvedValue(ok({ tables, cards }));
  // Imitates a table of 120 rows whose cells hold their own row number. Offset 100 gives min(50,
  // 20) = 20 rows, with the values 101 to 120.
  calls.getBotDataPage.mockImplementation(async (_bot, _target, offset: number) =>
    ok({
      columns: [{ name: 'n', type: 'INTEGER' }],
      rows: Array.from({ length: Math.min(50, 120 - offset) }, (_, row) => [offset + row + 1]),
      rowCount: 120,
      offset,
    }),
  );
});
afterEach(cleanup);

/**
 * The awaited `act` lets the mocked list arrive, so a test can press rows right after this call.
 */
async function open() {
  const engine = fakeEngine({ selectedBot: { id: 'b' } } as never);
  const { api } = fakeClient();
  mockEngineCalls(api, calls);
  Object.assign(engine.state, { api });
  await act(async () => render(inWorkspace(<DataTab />, { engine: engine.state })));
}
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const press = (name: string | RegExp) => act(async () => fireEvent.click(button(name)));

// With 120 rows and 50 per page, the offsets are 0, 50 and 100, and the last page is short.
// Opening the saved result afterwards must start again at offset 0. The text card cannot be opened
// at all.
it('pages through a table up to its last row', async () => {
  await open();
  expect(button(/Notes/)).toHaveProperty('disabled', true);
  await press(/sales/);
  expect(button('Previous')).toHaveProperty('disabled', true);
  await press('Next');
  expect(screen.getByText('51–100 of 120')).toBeTruthy();
  await press('Next');
  expect(screen.getByText('101–120 of 120')).toBeTruthy();
  expect(button('Next')).toHaveProperty('disabled', true);
  await press(/Best days/);
  expect(calls.getBotDataPage).toHaveBeenLastCalledWith('b', { cardId: 'c_2' }, 0, 50);
});

it('shows the path of a finished export after another table was opened', async () => {
  // The promise is held open so that another table can be opened while the export still runs. Its
  // late answer must still show the path and make the button usable again.
  const answer = pending<ReturnType<typeof ok>>();
  calls.exportBotData.mockReturnValue(answer.promise);
  await open();
  await press(/sales/);
  await press(/Parquet/);
  await press(/stock/);
  await act(async () =>
    answer.resolve(ok({ path: 'a/b/c/sales.parquet', bytes: 9, rowCount: 120 })),
  );
  expect(screen.getByRole('status').textContent).toContain('c/sales.parquet · rows: 120');
  expect(button(/Parquet/)).toHaveProperty('disabled', false);
});

// Statuses 0 and 404 have texts of their own, while 500 shows the engine's error. The empty list
// must appear as well, so a failure does not leave the spinner running.
it.each([
  [0, 'No connection to Tolva.'],
  [404, 'Data is not available in this engine version.'],
  [500, 'Data did not load: HTTP 500'],
])('shows an error when loading the list fails with status %i: %s', async (status, text) => {
  calls.getBotData.mockResolvedValue({ ok: false, status, error: `HTTP ${status}`, body: {} });
  await open();
  expect(screen.getByRole('alert').textContent).toBe(text);
  expect(screen.getByText('No tables yet.')).toBeTruthy();
});
