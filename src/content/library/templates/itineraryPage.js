import { draw, find, onItems, readState, safe, writeState } from './page.js';

let days = sample;
let checklist = {};
/** The texts behind the ticks: a new plan must not open with the ticks of another one. */
let ticked = {};

const itemsOf = ({ items }) => (Array.isArray(items) ? items : []);
const isDone = (key, item) => checklist[key] === true && (ticked[key] ?? item) === item;

/** The time at the beginning of an item stands in a column of its own. */
function describe(item) {
  const [, time = '', text = item] = /^(\d{1,2}:\d{2})\s+(.*)$/s.exec(item) ?? [];
  return `<time>${time}</time><span>${safe(text)}</span>`;
}

function showProgress() {
  const boxes = [...document.querySelectorAll('#list input')];
  const done = boxes.filter((box) => box.checked).length;
  find('#done').textContent = texts.progress.replace('#', done).replace('#', boxes.length);
  find('#bar').style.width = `${boxes.length ? (100 * done) / boxes.length : 0}%`;
}

function render() {
  draw(
    '#list',
    days
      .map(
        (day, index) => `<article class="card">
          <div><p class="day">${safe(day.day)}</p><h2>${safe(day.title)}</h2></div>
          ${itemsOf(day)
            .map((item, at) => {
              const key = `${index}:${at}`;
              const mark = isDone(key, item) ? ' checked' : '';
              return `<label class="item"><input type="checkbox" data-key="${key}"${mark}>${describe(item)}</label>`;
            })
            .join('')}
        </article>`,
      )
      .join(''),
  );
  showProgress();
}

find('#list').addEventListener('change', ({ target }) => {
  const { key } = target.dataset;
  const [index, at] = key.split(':');
  checklist = { ...checklist, [key]: target.checked };
  ticked = { ...ticked, [key]: days[index].items[at] };
  writeState('checklist', checklist);
  writeState('ticked', ticked);
  showProgress();
});
onItems(['days', 'itinerary'], (items) => {
  days = items;
  render();
});

render();
Promise.all([readState('checklist'), readState('ticked')]).then(([stored, storedTexts]) => {
  checklist = { ...stored, ...checklist };
  ticked = { ...storedTexts, ...ticked };
  render();
});
