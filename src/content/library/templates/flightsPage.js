/*
 * Runs the flight finder, which shows the flights that pass three filters and lets the user choose
 * one. Each change updates the variables `flights`, `filters` or `chosen` and then calls `render`,
 * which draws the controls and cards from them. The page first renders with its defaults, and
 * again when the saved state has loaded.
 */
import {
  button,
  escapeText,
  find,
  formatMoney,
  loadState,
  onButtonClick,
  onItems,
  options,
  saveState,
  sendChoice,
  setContent,
  tag,
} from './page.js';

let flights = sample;
let chosen = {};
let filters = { dep: 6, stops: '', cls: '' };

const formatHour = (hour) => `${String(hour).padStart(2, '0')}:00`;

/**
 * Compares whole hours, so a flight at '07:40' passes a filter of 7 but not one of 8. The stops
 * filter is a maximum, while the class must match exactly.
 */
const isShown = ({ dep, stops, cls }) =>
  Number.parseInt(dep, 10) >= filters.dep &&
  (filters.stops === '' || stops <= Number(filters.stops)) &&
  (filters.cls === '' || cls === filters.cls);

/**
 * If no departure is known, the carrier alone decides, and several of its flights may be marked.
 */
const isChosen = ({ carrier, dep }) =>
  carrier === chosen.carrier && (!chosen.dep || dep === chosen.dep);

/**
 * A missing or unreadable number counts as 0, and 5 stops use the last text, at index 3.
 */
const formatStops = ({ stops }) =>
  texts.stops[Math.min(Number(stops) || 0, texts.stops.length - 1)];

function render() {
  find('#dep').value = filters.dep;
  find('#depValue').textContent = formatHour(filters.dep);
  find('#stops').value = filters.stops;
  find('#cls').innerHTML = options(
    [['', texts.anyClass], ...valuesOf(flights, 'cls')],
    filters.cls,
  );
  // Hidden flights become empty strings instead of being removed first, so the index in each
  // button still points to the right entry of `flights`.
  const cards = flights.map((flight, index) =>
    isShown(flight)
      ? `<article class="card${isChosen(flight) ? ' sel' : ''}">
          <div class="row"><h2>${escapeText(flight.carrier)}</h2><span class="big">${formatMoney(flight.price)}</span></div>
          <div class="leg">
            <b class="big">${escapeText(flight.dep)}</b>
            <span class="line"><i data-lucide="plane"></i></span>
            <b class="big">${escapeText(flight.arr)}</b>
          </div>
          <p class="muted center">${formatStops(flight)}</p>
          <div class="tags">${tag('luggage', flight.bag)}${tag('armchair', flight.cls)}</div>
          ${button(index, isChosen(flight), texts.choose, texts.chosen)}
        </article>`
      : '',
  );
  setContent('#list', cards.join('') || `<p class="muted">${texts.none}</p>`);
}

// `input` events bubble, so this one listener serves the slider and both lists.
find('#filters').addEventListener('input', () => {
  filters = {
    dep: Number(find('#dep').value),
    stops: find('#stops').value,
    cls: find('#cls').value,
  };
  saveState('filters', filters);
  render();
});
onButtonClick('#list', (index) => {
  const { carrier, dep } = flights[index];
  chosen = { carrier, dep };
  saveState('flight', carrier);
  // The departure identifies the flight, because a carrier may have several flights a day.
  saveState('departure', dep);
  render();
  sendChoice(texts.choose, { flight: carrier, departure: dep });
});
onItems(['flights', 'items'], (items) => {
  flights = items;
  render();
});

render();
Promise.all(['filters', 'flight', 'departure'].map(loadState)).then(([stored, carrier, dep]) => {
  // Spreading null adds nothing, so the defaults stay when no filters were saved.
  filters = { ...filters, ...stored };
  // A flight chosen before the saved state arrives takes precedence over the saved one.
  if (!chosen.carrier) chosen = { carrier, dep };
  render();
});
