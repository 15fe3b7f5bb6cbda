/*
 * Runs the itinerary page, which draws the plan, keeps the ticks and shows the progress. A tick is
 * stored under the position of its item, such as '0:1' for the second item of the first day,
 * together with the item's text. The ticks load after the first render and are then drawn in a
 * second one.
 */
import { escapeText, find, loadState, onItems, saveState, setContent } from './page.js';

let days = sample;
let checklist = {};
/** The texts of the checked items. A new plan must not show the check marks of the old one. */
let checkedTexts = {};

const getItems = ({ items }) => (Array.isArray(items) ? items : []);
/**
 * If '0:1' was ticked as 'Check in' and a new plan has 'Museum' there, the item shows as open. A
 * tick without a stored text counts as done.
 */
const isDone = (key, item) => checklist[key] === true && (checkedTexts[key] ?? item) === item;

/** Renders the time at the start of an item as a separate column. */
function renderItem(item) {
  // '14:30 Transfer' gives the time '14:30' and the text 'Transfer'; 'Free day' does not match and
  // stays whole with an empty time. The time holds only digits and a colon, so it needs no
  // escaping.
  const [, time = '', text = item] = /^(\d{1,2}:\d{2})\s+(.*)$/s.exec(item) ?? [];
  return `<time>${time}</time><span>${escapeText(text)}</span>`;
}

function renderProgress() {
  const boxes = [...document.querySelectorAll('#list input')];
  const done = boxes.filter((box) => box.checked).length;
  // With a string pattern, `replace` changes only the first match, so the second call finds the
  // remaining `#`.
  find('#done').textContent = texts.progress.replace('#', done).replace('#', boxes.length);
  // A plan without items gives 0 percent instead of a division by zero.
  find('#bar').style.width = `${boxes.length ? (100 * done) / boxes.length : 0}%`;
}

function render() {
  setContent(
    '#list',
    days
      .map(
        (day, index) => `<article class="card">
          <div><p class="day">${escapeText(day.day)}</p><h2>${escapeText(day.title)}</h2></div>
          ${getItems(day)
            .map((item, at) => {
              const key = `${index}:${at}`;
              const mark = isDone(key, item) ? ' checked' : '';
              return `<label class="item"><input type="checkbox" data-key="${key}"${mark}>${renderItem(item)}</label>`;
            })
            .join('')}
        </article>`,
      )
      .join(''),
  );
  renderProgress();
}

// Does not draw the list again, because the browser and the styles already show the new tick.
find('#list').addEventListener('change', ({ target }) => {
  const { key } = target.dataset;
  const [index, at] = key.split(':');
  checklist = { ...checklist, [key]: target.checked };
  checkedTexts = { ...checkedTexts, [key]: days[index].items[at] };
  saveState('checklist', checklist);
  saveState('ticked', checkedTexts);
  renderProgress();
});
onItems(['days', 'itinerary'], (items) => {
  days = items;
  render();
});

render();
Promise.all([loadState('checklist'), loadState('ticked')]).then(([stored, storedTexts]) => {
  // Ticks made while the saved ones were loading come last and therefore win.
  checklist = { ...stored, ...checklist };
  checkedTexts = { ...storedTexts, ...checkedTexts };
  render();
});
