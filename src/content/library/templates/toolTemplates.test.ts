// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { detectSandboxLibs } from '../../../engine/sandbox/libraries';
import { type ToolTemplate, toolTemplates } from './toolTemplates';

type Listener = (data: unknown) => void;

/**
 * Runs a template page like the canvas does, with a simulated bridge that stores state and
 * records actions.
 */
async function runTemplate(
  template: ToolTemplate,
  state: Record<string, unknown> = {},
  hasHost = true,
) {
  const frame = document.createElement('iframe');
  // An iframe has a `contentWindow` only once it is in the document.
  document.body.append(frame);
  const page = frame.contentWindow as Window & typeof globalThis & { eval: typeof eval };
  let hydrate: Listener = () => {};
  // Returns true, as a host that accepts the action.
  const sendAction = vi.fn(() => true);
  const bridge = {
    state: {
      get: async (key: string) => state[key] ?? null,
      set: async (key: string, value: unknown) => {
        state[key] = value;
      },
    },
    sendAction,
    // Keeps the page's listener, so that a test can pass data to the page whenever it wants.
    onData: (listener: Listener) => {
      hydrate = listener;
    },
  };
  // The markup is inserted without its script, since scripts set through `innerHTML` don't run.
  // The script is taken from the same HTML and run below.
  page.document.documentElement.innerHTML = template.html('en').replace(/<script>[\s\S]*/, '');
  const script = /<script>([\s\S]*)<\/script>/.exec(template.html('en'))?.[1] ?? '';
  // The parameters hide the global `window`, `document` and `CSS`, so the script works on the
  // iframe's document and sees only this small window. Without a host, `tolvaCanvas` is missing
  // from it.
  new Function('window', 'document', 'CSS', script)(
    { ...(hasHost && { tolvaCanvas: bridge }), addEventListener: () => {} },
    page.document,
    { escape: String },
  );
  // A timer runs after the pending promise callbacks, so the saved state has been loaded and drawn
  // before the test continues.
  await new Promise((resolve) => setTimeout(resolve));
  const find = <T extends HTMLElement>(selector: string) =>
    page.document.querySelector(selector) as T;
  return { find, state, sendAction, hydrate: (data: unknown) => hydrate(data) };
}

const findTemplate = (id: string) =>
  toolTemplates.find((one) => one.id === `vtc-${id}`) as ToolTemplate;

/**
 * The keys are the templates' `dataKey` values, not their ids: the villas template reads `offers`.
 * Each item contains `<b>`, which appears in `textContent` only if the page has escaped it;
 * otherwise it would become an element.
 */
const realItems: Record<string, object> = {
  hotels: { name: '<b>Fjord', price: 100, rating: 9, beach: 5, area: 'Oslo' },
  flights: {
    carrier: '<b>Fjord',
    dep: '09:00',
    arr: '10:00',
    stops: 0,
    bag: 'x',
    cls: 'x',
    price: 1,
  },
  days: { day: 1, title: '<b>Fjord', items: ['09:00 Boat'] },
  restaurants: { name: '<b>Fjord', cuisine: 'Fish', budget: 2, dress: 'x', slot: '19:00' },
  budget: { name: '<b>Fjord', value: 500 },
  offers: { name: '<b>Fjord', type: 'villa', specs: 'x', options: ['Chef'], price: '€1' },
};

test.each(toolTemplates)('$id replaces the sample by real data', async (template) => {
  const { find, hydrate } = await runTemplate(template);
  const sample = find('#list').innerHTML;
  // None of these values holds usable items: no object, empty lists, an item without fields and an
  // unknown key. The sample and its label must stay.
  for (const data of [null, 5, [], { [template.dataKey]: [], items: [{}] }, { x: [1] }])
    hydrate(data);
  expect(find('#list').innerHTML).toBe(sample);
  expect(find('#sample').hidden).toBe(false);

  hydrate({ [template.dataKey]: [realItems[template.dataKey]] });
  expect(find('#list').textContent).toContain('<b>Fjord');
  expect(find('#sample').hidden).toBe(true);
  // A bare array is accepted as well as an object with the template's key.
  hydrate([realItems[template.dataKey]]);
  expect(find('#list').textContent).toContain('<b>Fjord');
});

test('each template has its title and only the libraries that it needs', () => {
  for (const template of toolTemplates) {
    const html = template.html('ru');
    const libraries = template.id === 'vtc-budget' ? ['echarts', 'lucide'] : ['lucide'];
    expect(detectSandboxLibs(html)).toEqual(libraries);
    expect(html).toContain(`<title>${template.title}</title>`);
    // A module statement left at the start of a line would be a syntax error in the page's classic
    // script.
    expect(html).not.toMatch(/^(import|export) /m);
  }
});

test('sends the chosen hotel with its total, and restores the choice', async () => {
  // The saved number of nights is 3, so the total of 396 shows that it was restored before the
  // click.
  const { find, state, sendAction } = await runTemplate(findTemplate('hotels'), { nights: 3 });
  find('[data-key="0"]').click();
  expect(sendAction).toHaveBeenCalledWith({
    label: 'Choose this hotel',
    value: { hotel: 'Hotel Brisa', nights: 3, total: 396 },
  });
  // The first run has written to the same `state` object, so this second page starts with the
  // saved choice.
  const again = await runTemplate(findTemplate('hotels'), state);
  expect(again.find('.card.sel h2').textContent).toBe('Hotel Brisa');
});

test('shows a notice instead of sending a choice when opened outside the app', async () => {
  const { find, sendAction } = await runTemplate(findTemplate('villas'), {}, false);
  find('[data-key="0"]').click();
  expect(sendAction).not.toHaveBeenCalled();
  expect(find('#toast').textContent).toBe('Open this page in Tolva to send your choice');
});

test('keeps each tick with its item when the data changes', async () => {
  // The data has other items than the sample. The sample's tick at `0:0` must therefore not pass
  // to "Boat", which now has that position: the count falls from 1 of 15 to 0 of 2.
  const days = [{ day: 1, title: 'Oslo', items: ['Boat', 'Museum'] }];
  const { find, hydrate, state } = await runTemplate(findTemplate('itinerary'));
  find('[data-key="0:0"]').click();
  expect(find('#done').textContent).toBe('1 of 15 done');
  hydrate({ days });
  expect(find('#done').textContent).toBe('0 of 2 done');
  find('[data-key="0:1"]').click();

  // The new page first shows the sample, and the saved tick has to reappear once the same days
  // arrive.
  const again = await runTemplate(findTemplate('itinerary'), state);
  again.hydrate({ days });
  expect(again.find('#done').textContent).toBe('1 of 2 done');
});

test('restores the saved flight filters before the list is drawn', async () => {
  // Only one sample flight passes all three filters, so a list drawn without them would have
  // another number of cards.
  const { find } = await runTemplate(findTemplate('flights'), {
    filters: { dep: 12, stops: '0', cls: 'Business' },
  });
  expect(find<HTMLSelectElement>('#cls').value).toBe('Business');
  expect(find('#depValue').textContent).toBe('12:00');
  expect(find('#list').querySelectorAll('.card')).toHaveLength(1);
});

test('sets the maximum of a budget slider to three times the amount', async () => {
  const { find, hydrate } = await runTemplate(findTemplate('budget'), { budget: [100] });
  expect(find('#amount0').textContent).toBe('€100');
  // The first item gives 3 × 800 = 2400. The second has no amount, and its slider gets a maximum
  // of 1000 instead of zero.
  hydrate([{ category: 'Hotel', amount: 800 }, { k: 'Taxi' }]);
  expect(find<HTMLInputElement>('[data-key="0"]').max).toBe('2400');
  expect(find<HTMLInputElement>('[data-key="1"]').max).toBe('1000');
});
