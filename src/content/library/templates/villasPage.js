/*
 * Draws a card for each offer of the selected type, lets the user tick its options and sends a
 * request with the ticked ones. A click changes `chosen`, saves it and draws the list again, so
 * the chips show what is stored there.
 */
import {
  button,
  escapeText,
  find,
  loadState,
  onButtonClick,
  onItems,
  saveState,
  sendChoice,
  setContent,
} from './page.js';
import { coastScene } from './scene.js';

let offers = sample;
/**
 * Maps an offer's name to the texts of its ticked options. Neither depends on positions, so ticks
 * survive reordered data.
 */
let chosen = {};

const getOptions = ({ options: all }) => (Array.isArray(all) ? all : []);
const getChosenOptions = ({ name }) => chosen[name] ?? [];

function render() {
  const type = find('#type').value;
  // Hidden offers leave an empty string, so the index in `data-key` still points into `offers`.
  const cards = offers.map((offer, index) =>
    type === '' || offer.type === type
      ? `<article class="card">
          ${coastScene(offer.type === 'yacht' ? 'yacht' : 'villa', index)}
          <div><h2>${escapeText(offer.name)}</h2><p class="muted">${escapeText(offer.specs)}</p></div>
          <div class="tags">${getOptions(offer)
            .map((option, at) => {
              const isOn = getChosenOptions(offer).includes(option);
              return `<button type="button" class="chip" data-key="${index}:${at}" aria-pressed="${isOn}">${escapeText(option)}</button>`;
            })
            .join('')}</div>
          <p class="price">${escapeText(offer.price)}</p>
          ${button(index, false, texts.choose)}
        </article>`
      : '',
  );
  setContent('#list', cards.join(''));
}

find('#type').addEventListener('change', render);
onButtonClick('#list', (index, at) => {
  const offer = offers[index];
  // The request button has only an index as its key, such as `0`. A chip has two parts, such as
  // `0:1`, and then `at` is the option's position.
  if (at === undefined) {
    sendChoice(texts.choose, { item: offer.name, options: getChosenOptions(offer) });
    return;
  }
  const option = offer.options[at];
  const others = getChosenOptions(offer).filter((one) => one !== option);
  // If removing the option shortens the list, it was ticked and is now cleared. With `['Chef']`
  // stored, a click on Chef leaves `[]`, and a click on Nanny gives `['Chef', 'Nanny']`.
  const isOn = others.length < getChosenOptions(offer).length;
  chosen = { ...chosen, [offer.name]: isOn ? others : [...others, option] };
  saveState('options', chosen);
  render();
});
onItems(['offers', 'villas', 'yachts', 'items'], (items) => {
  offers = items;
  render();
});

render();
loadState('options').then((stored) => {
  chosen = { ...stored, ...chosen };
  render();
});
