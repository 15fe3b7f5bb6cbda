// Runs in every page, in an isolated world that the page cannot see. The browser draws the open
// list of a `<select>` outside the page, so pictures of the page lack it: its options are sent to
// the viewer instead. Clicked text fields are reported too, so that the viewer can open the
// keyboard of a phone, in which frames somebody presses something, and when somebody writes.
let open = null;

const isList = (field) =>
  field &&
  !field.disabled &&
  !field.multiple &&
  field.size <= 1 &&
  // With `appearance: base-select` the list is drawn inside the page.
  getComputedStyle(field).appearance !== 'base-select';

function show(field, event) {
  event.preventDefault();
  field.focus();
  open = field;
  const options = [...field.options].slice(0, 500).map((option) => ({
    label: (option.label || option.text).slice(0, 200),
    disabled: option.disabled || option.parentElement.disabled === true,
  }));
  tolvaList(JSON.stringify({ options, selectedIndex: field.selectedIndex }));
}

function close() {
  if (open) tolvaList('null');
  open = null;
}

addEventListener(
  'mousedown',
  (event) => {
    if (!event.isTrusted || event.button !== 0) return;
    const field = event.composedPath()[0].closest?.('select');
    if (isList(field)) show(field, event);
    else close();
  },
  true,
);
addEventListener(
  'keydown',
  (event) => {
    const field = event.composedPath()[0];
    const opens =
      event.key === ' ' ||
      event.key === 'F4' ||
      (event.altKey && /^Arrow(Up|Down)$/.test(event.key));
    if (event.isTrusted && opens && field.localName === 'select' && isList(field))
      show(field, event);
  },
  true,
);

const takesText =
  'textarea, [contenteditable], input:is(:not([type]), [type="text" i], [type="search" i], [type="email" i], [type="url" i], [type="tel" i], [type="number" i], [type="password" i])';

addEventListener(
  'click',
  (event) => {
    const field = event.isTrusted && event.composedPath()[0].closest?.(takesText);
    if (field && !field.disabled && !field.readOnly) {
      tolvaList(JSON.stringify({ takesText: true, isSecret: field.type === 'password' }));
    }
  },
  true,
);

for (const type of ['mousedown', 'keydown'])
  addEventListener(
    type,
    (event) => {
      if (event.isTrusted) tolvaList(JSON.stringify({ pressedIn: location.href }));
    },
    true,
  );

addEventListener(
  'input',
  (event) => {
    if (event.isTrusted) tolvaList(JSON.stringify({ isWriting: true }));
  },
  true,
);

globalThis.chooseOption = (index) => {
  const field = open;
  close();
  if (!field || index < 0 || index === field.selectedIndex) return;
  field.selectedIndex = index;
  tolvaList(JSON.stringify({ isWriting: true }));
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
};
