import {
  button,
  draw,
  find,
  onItems,
  onPress,
  readState,
  safe,
  sendChoice,
  writeState,
} from './page.js';
import { scene } from './scene.js';

let offers = sample;
let chosen = {};

const optionsOf = ({ options: all }) => (Array.isArray(all) ? all : []);
const chosenOf = ({ name }) => chosen[name] ?? [];

function render() {
  const type = find('#type').value;
  const cards = offers.map((offer, index) =>
    type === '' || offer.type === type
      ? `<article class="card">
          ${scene(offer.type === 'yacht' ? 'yacht' : 'villa', index)}
          <div><h2>${safe(offer.name)}</h2><p class="muted">${safe(offer.specs)}</p></div>
          <div class="tags">${optionsOf(offer)
            .map((option, at) => {
              const isOn = chosenOf(offer).includes(option);
              return `<button type="button" class="chip" data-key="${index}:${at}" aria-pressed="${isOn}">${safe(option)}</button>`;
            })
            .join('')}</div>
          <p class="price">${safe(offer.price)}</p>
          ${button(index, false, texts.choose)}
        </article>`
      : '',
  );
  draw('#list', cards.join(''));
}

find('#type').addEventListener('change', render);
onPress('#list', (index, at) => {
  const offer = offers[index];
  if (at === undefined) {
    sendChoice(texts.choose, { item: offer.name, options: chosenOf(offer) });
    return;
  }
  const option = offer.options[at];
  const others = chosenOf(offer).filter((one) => one !== option);
  const isOn = others.length < chosenOf(offer).length;
  chosen = { ...chosen, [offer.name]: isOn ? others : [...others, option] };
  writeState('options', chosen);
  render();
});
onItems(['offers', 'villas', 'yachts', 'items'], (items) => {
  offers = items;
  render();
});

render();
readState('options').then((stored) => {
  chosen = { ...stored, ...chosen };
  render();
});
