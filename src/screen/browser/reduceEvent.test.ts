import { expect, it } from 'vitest';
import { type BrowserState, initialBrowserState } from './browserState';
import { reduceBrowserEvent } from './reduceEvent';

const reduce = (event: string, data: unknown, state: BrowserState = initialBrowserState) =>
  reduceBrowserEvent(state, { event, data: JSON.stringify(data) });

it.each([
  ['an image that is not base64', { seq: 3, data: '<svg>' }, { ack: 3, frame: null, frameSeq: 0 }],
  [
    'an image above the size limit',
    { seq: 3, data: 'A'.repeat(4_200_001) },
    { ack: 3, frame: null, frameSeq: 0 },
  ],
  [
    'a frame without a sequence number',
    { data: 'AA==' },
    { frame: 'data:image/jpeg;base64,AA==', frameSeq: 1 },
  ],
  [
    'a PNG image',
    { seq: 9, data: 'AA', format: 'png' },
    { ack: 9, frame: 'data:image/png;base64,AA', frameSeq: 9 },
  ],
])(
  'handles a frame event: %s',
  (_, data, { ack, ...shown }: { ack?: number; frame: string | null; frameSeq: number }) => {
    const result = reduce('frame', data);
    expect(result.state).toMatchObject(shown);
    expect(result.ack).toBe(ack);
  },
);

it.each([
  ['ready', { viewerId: '' }],
  ['ready', {}],
  ['heartbeat', {}],
  ['fileChooser', { id: '../x' }],
  ['selectPopup', { id: '' }],
  ['constructor', {}],
])('leaves the state unchanged after the event %s with data %j', (event, data) => {
  expect(reduce(event, data).state).toBe(initialBrowserState);
});

it('ignores an event with truncated JSON', () => {
  const cut = { event: 'url', data: '{"url":"https://exa' };
  expect(reduceBrowserEvent(initialBrowserState, cut).state).toBe(initialBrowserState);
});

it('drops tabs with an invalid id, and removes credentials and unsafe addresses', () => {
  const ids = ['t0', 't01', 'tab1', 't12'];
  const tabs = ids.map((tabId) => ({
    tabId,
    title: tabId,
    url: 'https://me:secret@a.org/',
    active: 1,
  }));
  expect(reduce('tabs', { tabs }).state.tabs).toEqual([
    { tabId: 't12', title: 't12', url: 'https://a.org/', active: false },
  ]);
  expect(reduce('url', { url: 'javascript:alert(1)' }).state.url).toBe('');
});

it('lists the eight newest downloads without duplicates and without paths', () => {
  let state = initialBrowserState;
  for (const id of ['1', '2', '3', '4', '5', '6', '7', '8', '9', '4']) {
    state = reduce('download', { id, fileName: `../${id}\\x`, sizeBytes: -1 }, state).state;
  }
  expect(state.downloads.map(({ id }) => id).join('')).toBe('49876532');
  expect(state.downloads[0]).toEqual({ id: '4', fileName: '.._4_x', sizeBytes: 0 });
  expect(reduce('download', { id: 'a' }).state.downloads[0]?.fileName).toBe('download');
});

it('closes only the file chooser with the given id', () => {
  const { state } = reduce('fileChooser', { id: 'a', multiple: 'yes', accept: '.png' });
  expect(state.fileChooser).toEqual({ id: 'a', multiple: false, accept: '.png' });
  expect(reduce('fileChooserClosed', { id: 'b' }, state).state.fileChooser).not.toBeNull();
  expect(reduce('fileChooserClosed', { id: 'a' }, state).state.fileChooser).toBeNull();
});

it('reads the options of a select list as strings and as objects', () => {
  const options = ['One', { text: 'Two', disabled: true }, { label: 'Three', text: 'x' }, 4];
  const { selectPopup } = reduce('selectPopup', { id: 's', options, selectedIndex: 1.5 }).state;
  expect(selectPopup?.options.map(({ label }) => label)).toEqual(['One', 'Two', 'Three', '']);
  expect(selectPopup?.options[1]?.disabled).toBe(true);
  expect(selectPopup?.selectedIndex).toBe(-1);
});

it('resumes halted input only when control is gained again', () => {
  const halted = { ...initialBrowserState, inputHalted: true };
  const held = reduce('control', { controlling: true, held: true, owned: true }, halted).state;
  expect(held.inputHalted).toBe(false);
  const again = reduce('control', { controlling: true }, { ...held, inputHalted: true }).state;
  expect(again.inputHalted).toBe(true);
});
