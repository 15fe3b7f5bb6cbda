import {
  button,
  draw,
  find,
  money,
  onItems,
  onPress,
  options,
  readState,
  safe,
  sendChoice,
  tag,
  writeState,
} from './page.js';

let flights = sample;
let chosen = {};
let filters = { dep: 6, stops: '', cls: '' };

const clock = (hour) => `${String(hour).padStart(2, '0')}:00`;

const isShown = ({ dep, stops, cls }) =>
  Number.parseInt(dep, 10) >= filters.dep &&
  (filters.stops === '' || stops <= Number(filters.stops)) &&
  (filters.cls === '' || cls === filters.cls);

const isChosen = ({ carrier, dep }) =>
  carrier === chosen.carrier && (!chosen.dep || dep === chosen.dep);

const stopsOf = ({ stops }) => texts.stops[Math.min(Number(stops) || 0, texts.stops.length - 1)];

function render() {
  find('#dep').value = filters.dep;
  find('#depValue').textContent = clock(filters.dep);
  find('#stops').value = filters.stops;
  find('#cls').innerHTML = options(
    [['', texts.anyClass], ...valuesOf(flights, 'cls')],
    filters.cls,
  );
  const cards = flights.map((flight, index) =>
    isShown(flight)
      ? `<article class="card${isChosen(flight) ? ' sel' : ''}">
          <div class="row"><h2>${safe(flight.carrier)}</h2><span class="big">${money(flight.price)}</span></div>
          <div class="leg">
            <b class="big">${safe(flight.dep)}</b>
            <span class="line"><i data-lucide="plane"></i></span>
            <b class="big">${safe(flight.arr)}</b>
          </div>
          <p class="muted center">${stopsOf(flight)}</p>
          <div class="tags">${tag('luggage', flight.bag)}${tag('armchair', flight.cls)}</div>
          ${button(index, isChosen(flight), texts.choose, texts.chosen)}
        </article>`
      : '',
  );
  draw('#list', cards.join('') || `<p class="muted">${texts.none}</p>`);
}

find('#filters').addEventListener('input', () => {
  filters = {
    dep: Number(find('#dep').value),
    stops: find('#stops').value,
    cls: find('#cls').value,
  };
  writeState('filters', filters);
  render();
});
onPress('#list', (index) => {
  const { carrier, dep } = flights[index];
  chosen = { carrier, dep };
  writeState('flight', carrier);
  // One carrier may fly several times a day.
  writeState('departure', dep);
  render();
  sendChoice(texts.choose, { flight: carrier, departure: dep });
});
onItems(['flights', 'items'], (items) => {
  flights = items;
  render();
});

render();
Promise.all(['filters', 'flight', 'departure'].map(readState)).then(([stored, carrier, dep]) => {
  filters = { ...filters, ...stored };
  if (!chosen.carrier) chosen = { carrier, dep };
  render();
});
