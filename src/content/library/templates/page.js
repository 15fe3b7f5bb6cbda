// The script that all template pages share: the bridge to the canvas, stored state and rendering.
export const bridge = window.tolvaCanvas;
const memoryState = new Map();
export const find = (selector) => document.querySelector(selector);

export async function loadState(key) {
  try {
    if (bridge?.state) return await bridge.state.get(key);
  } catch {
    // If the stored state cannot be read, the state in memory is used.
  }
  return memoryState.get(key) ?? null;
}

export function saveState(key, value) {
  memoryState.set(key, value);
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

/**
 * Calls `show` with the items when the page receives new data. The data is either a list, or an
 * object that contains the list in a field with one of these names.
 */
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

/** Formats numbers for the page's language. Returns other values unchanged. */
export const formatNumber = (value) => {
  const number = Number(value);
  return Number.isFinite(number) ? number.toLocaleString(locale) : value;
};

export const escapeText = (value) =>
  String(value ?? '').replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

export function formatMoney(value) {
  const amount = Number(value);
  if (!Number.isFinite(amount)) return escapeText(value);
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

function renderIcons() {
  try {
    lucide.createIcons();
  } catch {
    // The page also works without icons.
  }
}

/** Replaces the content of an element and keeps the focus. */
export function setContent(selector, markup) {
  const element = find(selector);
  const key = element.contains(document.activeElement) && document.activeElement.dataset.key;
  element.innerHTML = markup;
  renderIcons();
  if (key) element.querySelector(`[data-key="${CSS.escape(key)}"]`)?.focus();
}

/** Passes the indexes in the clicked button's `data-key` to `handle`. */
export function onButtonClick(selector, handle) {
  find(selector).addEventListener('click', (event) => {
    const button = event.target.closest('[data-key]');
    if (button) handle(...button.dataset.key.split(':').map(Number));
  });
}

export const button = (key, isChosen, label, chosenLabel) =>
  `<button type="button" class="btn${isChosen ? '' : ' ghost'}" data-key="${key}">` +
  `${isChosen ? `<i data-lucide="check"></i>${chosenLabel}` : label}</button>`;

export const tag = (icon, text) =>
  `<span class="tag"><i data-lucide="${icon}"></i>${escapeText(text)}</span>`;

export const options = (values, chosen) =>
  values
    .map(([value, label = value]) => {
      const mark = String(value) === String(chosen) ? ' selected' : '';
      return `<option value="${escapeText(value)}"${mark}>${escapeText(label)}</option>`;
    })
    .join('');

/** Returns the distinct values of a field, as the `options` function expects them. */
export const valuesOf = (items, field) =>
  [...new Set(items.map((item) => item[field]).filter(Boolean))].map((value) => [value]);
