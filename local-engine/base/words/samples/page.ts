const things = ['Rain jacket', 'Warm socks', 'Swimming things', 'Charger', 'A good book', 'Tea'];
const rows = things.map(
  (thing) => `<li><label><input type="checkbox"><span>${thing}</span></label></li>`,
);

/**
 * A small app in one file. It can be read before it runs; then it keeps its ticks, and can tell the
 * chat what is packed.
 */
export const packingPage = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Packing list</title>
<style>
  :root { color-scheme: light dark; --line: color-mix(in srgb, currentColor 15%, transparent); }
  body { margin: 0; padding: 20px; font: 15px/1.5 system-ui, sans-serif; }
  h1 { margin: 0 0 4px; font-size: 20px; }
  p { margin: 0 0 16px; opacity: .7; }
  progress { width: 100%; height: 6px; border: 0; border-radius: 3px; appearance: none; background: var(--line); overflow: hidden; }
  progress::-webkit-progress-bar { background: none; }
  progress::-webkit-progress-value { background: #c2703d; }
  progress::-moz-progress-bar { background: #c2703d; }
  ul { list-style: none; margin: 12px 0; padding: 0; }
  li { border-bottom: 1px solid var(--line); }
  label { display: flex; gap: 10px; align-items: center; padding: 10px 2px; cursor: pointer; }
  input { width: 18px; height: 18px; accent-color: #c2703d; }
  input:checked + span { text-decoration: line-through; opacity: .5; }
  button { padding: 9px 14px; border: 0; border-radius: 9px; background: #c2703d; color: #fff; font: inherit; cursor: pointer; }
</style>
</head>
<body>
<h1>A weekend by the sea</h1>
<p id="count">${things.length} things to take along</p>
<progress id="bar" max="1" value="0" aria-label="Packed"></progress>
<ul id="list">
${rows.join('\n')}
</ul>
<button id="done" type="button" hidden>Tell the chat</button>
<script>
  const chat = window.tolvaCanvas;
  const packed = new Set();
  const rows = [...document.getElementById('list').children];
  for (const row of rows) {
    row.querySelector('input').onchange = (event) => {
      const thing = row.textContent;
      if (event.target.checked) packed.add(thing); else packed.delete(thing);
      if (chat) chat.state.set('packed', [...packed]);
      show();
    };
  }
  function show() {
    document.getElementById('count').textContent = packed.size + ' of ' + rows.length + ' packed';
    document.getElementById('bar').value = packed.size / rows.length;
    for (const row of rows) {
      row.querySelector('input').checked = packed.has(row.textContent);
    }
  }
  document.getElementById('done').hidden = !chat;
  document.getElementById('done').onclick = () =>
    chat.sendAction({ label: 'My packing list', value: { packed: [...packed] } });
  if (chat) chat.state.get('packed').then((saved) => {
    for (const thing of saved || []) packed.add(thing);
    show();
  });
  show();
</script>
</body>
</html>`;
