interface PackingWords {
  language: string;
  title: string;
  heading: string;
  things: string[];
  toTake: string;
  /** How many lie in the bag, `{packed}` of `{all}`. */
  count: string;
  packed: string;
  tell: string;
  told: string;
}

/**
 * A small app in one file. It can be read before it runs; then it keeps its ticks, and can tell the
 * chat what is packed.
 */
const packingPageIn = (words: PackingWords) => `<!doctype html>
<html lang="${words.language}">
<head>
<meta charset="utf-8">
<title>${words.title}</title>
<style>
  :root { color-scheme: light dark; --line: color-mix(in srgb, currentColor 15%, transparent); }
  body { margin: 0; padding: 20px; font: 15px/1.5 system-ui, sans-serif; }
  h1 { margin: 0 0 4px; font-size: 20px; }
  p { margin: 0 0 16px; opacity: .7; }
  progress { width: 100%; height: 6px; border: 0; border-radius: 3px; appearance: none; background: var(--line); overflow: hidden; }
  progress::-webkit-progress-bar { background: none; }
  progress::-webkit-progress-value { background: #b06031; }
  progress::-moz-progress-bar { background: #b06031; }
  ul { list-style: none; margin: 12px 0; padding: 0; }
  li { border-bottom: 1px solid var(--line); }
  label { display: flex; gap: 10px; align-items: center; padding: 10px 2px; cursor: pointer; }
  input { width: 18px; height: 18px; accent-color: #b06031; }
  input:checked + span { text-decoration: line-through; opacity: .5; }
  button { padding: 9px 14px; border: 0; border-radius: 9px; background: #b06031; color: #fff; font: inherit; cursor: pointer; }
</style>
</head>
<body>
<h1>${words.heading}</h1>
<p id="count">${words.toTake}</p>
<progress id="bar" max="1" value="0" aria-label="${words.packed}"></progress>
<ul id="list">
${words.things
  .map((thing) => `<li><label><input type="checkbox"><span>${thing}</span></label></li>`)
  .join('\n')}
</ul>
<button id="done" type="button" hidden>${words.tell}</button>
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
    document.getElementById('count').textContent = '${words.count}'
      .replace('{packed}', packed.size).replace('{all}', rows.length);
    document.getElementById('bar').value = packed.size / rows.length;
    for (const row of rows) {
      row.querySelector('input').checked = packed.has(row.textContent);
    }
  }
  document.getElementById('done').hidden = !chat;
  document.getElementById('done').onclick = () =>
    chat.sendAction({ label: '${words.told}', value: { packed: [...packed] } });
  if (chat) chat.state.get('packed').then((saved) => {
    for (const thing of saved || []) packed.add(thing);
    show();
  });
  show();
</script>
</body>
</html>`;

export const packingPage = packingPageIn({
  language: 'en',
  title: 'Packing list',
  heading: 'A weekend by the sea',
  things: ['Rain jacket', 'Warm socks', 'Swimming things', 'Charger', 'A good book', 'Tea'],
  toTake: '6 things to take along',
  count: '{packed} of {all} packed',
  packed: 'Packed',
  tell: 'Tell the chat',
  told: 'My packing list',
});

export const russianPackingPage = packingPageIn({
  language: 'ru',
  title: 'Список вещей',
  heading: 'Выходные у моря',
  things: ['Дождевик', 'Тёплые носки', 'Купальные вещи', 'Зарядка', 'Хорошая книга', 'Чай'],
  toTake: 'Взять с собой: 6',
  count: 'Собрано {packed} из {all}',
  packed: 'Собрано',
  tell: 'Рассказать в чате',
  told: 'Мой список вещей',
});
