/*
 * Runs the hotel comparison, with cards that can be sorted, a price for the whole stay and a
 * button to choose a hotel. The event handlers change `hotels`, `chosen` or `nights`, and `render`
 * draws the list again from them and from the sort control. Saved values arrive after the first
 * render and cause another one.
 */
import {
  button,
  escapeText,
  find,
  formatMoney,
  formatNumber,
  loadState,
  onButtonClick,
  onItems,
  saveState,
  sendChoice,
  setContent,
  tag,
} from './page.js';
import { coastScene } from './scene.js';

let hotels = sample;
let chosen = null;
let nights = 7;

/**
 * Prices and distances sort upwards and ratings downwards, so the best hotel by each measure comes
 * first.
 */
const comparators = {
  price: (one, other) => one.price - other.price,
  rating: (one, other) => other.rating - one.rating,
  beach: (one, other) => one.beach - other.beach,
};

const formatDistance = ({ beach }) =>
  Number(beach) === 0 ? texts.onBeach : `${escapeText(formatNumber(beach))} ${texts.toBeach}`;

function render() {
  find('#nightsValue').textContent = nights;
  // Sorts a copy, which leaves `sample` as it was, and stores the result so that a button's index
  // refers to the order on the screen.
  hotels = [...hotels].sort(comparators[find('#sort').value]);
  setContent(
    '#list',
    hotels
      .map((hotel, index) => {
        const isChosen = hotel.name === chosen;
        return `<article class="card${isChosen ? ' sel' : ''}">
          ${coastScene('hotel', getPictureIndex(hotel))}
          <div class="row"><h2>${escapeText(hotel.name)}</h2>${tag('star', formatNumber(hotel.rating))}</div>
          <p class="muted">${escapeText(hotel.area)}<br>${formatDistance(hotel)}</p>
          <p><span class="big">${formatMoney(hotel.price)}</span> <span class="muted">${texts.perNight}</span><br>
            <span class="muted">${texts.total} ${formatMoney(hotel.price * nights)}</span></p>
          ${button(index, isChosen, texts.choose, texts.chosen)}
        </article>`;
      })
      .join(''),
  );
}

/**
 * The picture of each hotel by its name, so that a hotel keeps its picture when the list is
 * sorted.
 */
const pictureIndexes = new Map();
/**
 * Numbers the names in the order they are first drawn. With the sample sorted by price, Hotel
 * Brisa gets 0 and Finca Olivera 1, and they keep these numbers under any other order.
 */
function getPictureIndex({ name }) {
  if (!pictureIndexes.has(name)) pictureIndexes.set(name, pictureIndexes.size);
  return pictureIndexes.get(name);
}

find('#sort').addEventListener('change', render);
find('#nights').addEventListener('input', (event) => {
  nights = Number(event.target.value);
  saveState('nights', nights);
  render();
});
onButtonClick('#list', (index) => {
  const hotel = hotels[index];
  chosen = hotel.name;
  saveState('hotel', chosen);
  render();
  const total = hotel.price * nights;
  // Casa Marea for 7 nights sends 7 × 245 = 1,715. A price that is not a number sends null as the
  // total.
  sendChoice(texts.choose, {
    hotel: chosen,
    nights,
    total: Number.isFinite(total) ? total : null,
  });
});
// Cuts the list before sorting, so the first five hotels received stay, not the five cheapest.
onItems(['hotels', 'items'], (items) => {
  hotels = items.slice(0, 5);
  render();
});

render();
Promise.all([loadState('hotel'), loadState('nights')]).then(([hotel, count]) => {
  // Keeps a hotel that was chosen while the saved state was loading.
  chosen ??= hotel;
  // A missing or zero count leaves the current number of nights.
  nights = Number(count) || nights;
  find('#nights').value = nights;
  render();
});
