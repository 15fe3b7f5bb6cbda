/*
 * Shows the restaurants that match the cuisine and budget filters, and sends a booking request for
 * the chosen one. The filter values stay in the DOM and are read again on each render, while the
 * items and bookings are kept in two variables. Code that changes either variable must call
 * `render` afterwards.
 */
import {
  button,
  escapeText,
  find,
  loadState,
  onButtonClick,
  onItems,
  options,
  saveState,
  sendChoice,
  setContent,
  tag,
} from './page.js';
import { tableScene } from './scene.js';

let restaurants = sample;
/**
 * Maps a restaurant's name to true, so a booking stays with its place when new data changes the
 * order.
 */
let booked = {};

const isShown = ({ cuisine, budget }) => {
  const wanted = find('#cuisine').value;
  return (wanted === '' || cuisine === wanted) && budget <= Number(find('#budget').value);
};

/**
 * Limits the level to 1–4, since `repeat` throws on a negative count: 7 gives 4, and a missing or
 * non-numeric budget gives 1.
 */
const renderPriceLevel = (count) => {
  const level = Math.min(4, Math.max(1, Number(count) || 1));
  return `<span class="euros" role="img" aria-label="${texts.budget} ${level} / 4"><b>${'€'.repeat(level)}</b>${'€'.repeat(4 - level)}</span>`;
};

function render() {
  find('#budgetValue').textContent = '€'.repeat(Number(find('#budget').value));
  // Hidden places become empty strings instead of being filtered out, so each button keeps the
  // index of its place in `restaurants`.
  const cards = restaurants.map((place, index) => {
    const isBooked = booked[place.name] === true;
    return isShown(place)
      ? `<article class="card${isBooked ? ' sel' : ''}">
          ${tableScene(index)}
          <div><div class="row"><h2>${escapeText(place.name)}</h2>${renderPriceLevel(place.budget)}</div>
            <p class="muted">${escapeText(place.cuisine)}</p></div>
          <div class="tags">${tag('clock', place.slot)}${tag('shirt', place.dress)}</div>
          ${button(index, isBooked, texts.choose, texts.chosen)}
        </article>`
      : '';
  });
  setContent('#list', cards.join('') || `<p class="muted">${texts.none}</p>`);
}

/**
 * Must run before `render`, which reads the select. New data also resets the filter to any
 * cuisine.
 */
const fillCuisines = () => {
  const all = [['', texts.anyCuisine], ...valuesOf(restaurants, 'cuisine')];
  find('#cuisine').innerHTML = options(all, '');
};

find('#filters').addEventListener('input', render);
onButtonClick('#list', (index) => {
  const { name, slot } = restaurants[index];
  booked = { ...booked, [name]: true };
  saveState('booked', booked);
  render();
  sendChoice(texts.choose, { restaurant: name, time: slot, guests: Number(find('#guests').value) });
});
onItems(['restaurants', 'items'], (items) => {
  restaurants = items;
  fillCuisines();
  render();
});

fillCuisines();
render();
loadState('booked').then((stored) => {
  // Bookings made while the state was loading are spread last, so the stored ones don't replace
  // them.
  booked = { ...stored, ...booked };
  render();
});
