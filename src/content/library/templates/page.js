// What every page of this kind needs: the host's bridge, and drawing without surprises.
export const bridge = window.tolvaCanvas;
const remembered = new Map();
export const find = (selector) => document.querySelector(selector);

export async function readState(key) {
  try {
    if (bridge?.state) return await bridge.state.get(key);
  } catch {
    // What this page remembers itself has to do.
  }
  return remembered.get(key) ?? null;
}

export function writeState(key, value) {
  remembered.set(key, value);
  bridge?.state?.set(key, value).catch(() => {});
}

let toastTimer;
function showToast(text) {
  const toast = find('#toast');
  toast.textContent = text;
  toast.classList.add('on');
  clearTimeout(toastTimer);
  toastTimer = setTimeout(() => toast.classList.remove('on'), 1800);
}

export function sendChoice(label, value) {
  const isSent = Boolean(bridge?.sendAction?.({ label, value }));
  showToast(isSent ? texts.sent : texts.notSent);
}

/** Hears of real items, under one of these names or as a bare list. */
export function onItems(names, show) {
  bridge?.onData?.((data) => {
    const items = names.map((name) => data?.[name]).find(Boolean) ?? data;
    const usable = Array.isArray(items) ? items.filter((item) => Object(item) === item) : [];
    if (usable.length === 0) return;
    find('#sample').hidden = true;
    show(usable);
  });
}

const locale = document.documentElement.lang === 'ru' ? 'ru-RU' : 'en-GB';

/** A number as people write it; anything else as it is. */
export const figure = (value) => {
  const number = Number(value);
  return Number.isFinite(number) ? number.toLocaleString(locale) : value;
};

export const safe = (value) =>
  String(value ?? '').replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

export function money(value) {
  const amount = Number(value);
  if (!Number.isFinite(amount)) return safe(value);
  try {
    return amount.toLocaleString(locale, {
      style: 'currency',
      currency: 'EUR',
      maximumFractionDigits: 0,
    });
  } catch {
    return `${amount} EUR`;
  }
}

function drawIcons() {
  try {
    lucide.createIcons();
  } catch {
    // The page reads well without them.
  }
}

/** Fills a place, and leaves the focus where it was. */
export function draw(selector, markup) {
  const place = find(selector);
  const key = place.contains(document.activeElement) && document.activeElement.dataset.key;
  place.innerHTML = markup;
  drawIcons();
  if (key) place.querySelector(`[data-key="${CSS.escape(key)}"]`)?.focus();
}

/** Calls back with the place of the card or chip whose button was pressed. */
export function onPress(selector, handle) {
  find(selector).addEventListener('click', (event) => {
    const button = event.target.closest('[data-key]');
    if (button) handle(...button.dataset.key.split(':').map(Number));
  });
}

export const button = (key, isChosen, label, chosenLabel) =>
  `<button type="button" class="btn${isChosen ? '' : ' ghost'}" data-key="${key}">` +
  `${isChosen ? `<i data-lucide="check"></i>${chosenLabel}` : label}</button>`;

export const tag = (icon, text) =>
  `<span class="tag"><i data-lucide="${icon}"></i>${safe(text)}</span>`;

export const options = (values, chosen) =>
  values
    .map(([value, label = value]) => {
      const mark = String(value) === String(chosen) ? ' selected' : '';
      return `<option value="${safe(value)}"${mark}>${safe(label)}</option>`;
    })
    .join('');

/** Every value that items have in a field, once. */
export const valuesOf = (items, field) =>
  [...new Set(items.map((item) => item[field]).filter(Boolean))].map((value) => [value]);
