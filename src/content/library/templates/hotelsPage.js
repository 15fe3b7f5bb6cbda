import {
  button,
  draw,
  figure,
  find,
  money,
  onItems,
  onPress,
  readState,
  safe,
  sendChoice,
  tag,
  writeState,
} from './page.js';
import { scene } from './scene.js';

let hotels = sample;
let chosen = null;
let nights = 7;

const orders = {
  price: (one, other) => one.price - other.price,
  rating: (one, other) => other.rating - one.rating,
  beach: (one, other) => one.beach - other.beach,
};

const distance = ({ beach }) =>
  Number(beach) === 0 ? texts.onBeach : `${safe(figure(beach))} ${texts.toBeach}`;

function render() {
  find('#nightsValue').textContent = nights;
  hotels = [...hotels].sort(orders[find('#sort').value]);
  draw(
    '#list',
    hotels
      .map((hotel, index) => {
        const isChosen = hotel.name === chosen;
        return `<article class="card${isChosen ? ' sel' : ''}">
          ${scene('hotel', sceneOf(hotel))}
          <div class="row"><h2>${safe(hotel.name)}</h2>${tag('star', figure(hotel.rating))}</div>
          <p class="muted">${safe(hotel.area)}<br>${distance(hotel)}</p>
          <p><span class="big">${money(hotel.price)}</span> <span class="muted">${texts.perNight}</span><br>
            <span class="muted">${texts.total} ${money(hotel.price * nights)}</span></p>
          ${button(index, isChosen, texts.choose, texts.chosen)}
        </article>`;
      })
      .join(''),
  );
}

/** A hotel keeps its picture wherever it stands in the list. */
const pictures = new Map();
function sceneOf({ name }) {
  if (!pictures.has(name)) pictures.set(name, pictures.size);
  return pictures.get(name);
}

find('#sort').addEventListener('change', render);
find('#nights').addEventListener('input', (event) => {
  nights = Number(event.target.value);
  writeState('nights', nights);
  render();
});
onPress('#list', (index) => {
  const hotel = hotels[index];
  chosen = hotel.name;
  writeState('hotel', chosen);
  render();
  const total = hotel.price * nights;
  sendChoice(texts.choose, {
    hotel: chosen,
    nights,
    total: Number.isFinite(total) ? total : null,
  });
});
onItems(['hotels', 'items'], (items) => {
  hotels = items.slice(0, 5);
  render();
});

render();
Promise.all([readState('hotel'), readState('nights')]).then(([hotel, count]) => {
  chosen ??= hotel;
  nights = Number(count) || nights;
  find('#nights').value = nights;
  render();
});
