/**
 * Builds two small standalone web pages, a packing checklist and a budget, each in English and in
 * Russian. Every page is a finished string once the module has loaded: a set of words goes through
 * the template of its kind, and pageIn puts the resulting styles, body and script into one shared
 * document. Words are inserted exactly as written, without escaping, so they have to be valid
 * where they land. In the browser the script keeps its state and reports to the chat through
 * window.tolvaCanvas; where that is absent, the page still counts and adds up, but the button for
 * telling the chat stays hidden.
 */
interface PackingWords {
  language: string;
  title: string;
  heading: string;
  /**
   * Each text is also the key under which a tick is kept, so the texts must differ: two equal rows
   * would tick together and count as one. A reworded thing comes back unticked.
   */
  things: string[];
  /**
   * Seen only until the script first runs show(), which overwrites it with the count. Its number
   * is written by hand and must match the length of the list.
   */
  toTake: string;
  /** How many lie in the bag, `{packed}` of `{all}`. */
  count: string;
  /**
   * The spoken name of the progress bar; it is not visible on the page.
   */
  packed: string;
  tell: string;
  /**
   * Lands inside a single-quoted string of the script, as the count does, so an apostrophe in
   * either would end the string and stop the whole script.
   */
  told: string;
}

interface PageParts {
  language: string;
  title: string;
  /**
   * Comes after the shared rules in the same style element, so it wins over them at equal
   * specificity, and it can use their --line colour.
   */
  styles: string;
  body: string;
  /**
   * Runs after the body has been parsed and after chat is declared, so it can look up elements at
   * once, but must check chat before using it.
   */
  script: string;
}

/** A small app in one file. It can be read before it runs. */
const pageIn = ({ language, title, styles, body, script }: PageParts) => `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; --line: color-mix(in srgb, currentColor 15%, transparent); }
  body { margin: 0; padding: 20px; font: 15px/1.5 system-ui, sans-serif; }
  h1 { margin: 0 0 4px; font-size: 20px; }
  p { margin: 0 0 16px; opacity: .7; }
  button { padding: 9px 14px; border: 0; border-radius: 9px; background: #b06031; color: #fff; font: inherit; cursor: pointer; }
${styles}</style>
</head>
<body>
${body}
<script>
  const chat = window.tolvaCanvas;
${script}</script>
</body>
</html>`;

/** It keeps its ticks, and can tell the chat what is packed. */
const packingPageIn = (words: PackingWords) =>
  pageIn({
    ...words,
    styles: `  progress { width: 100%; height: 6px; border: 0; border-radius: 3px; appearance: none; background: var(--line); overflow: hidden; }
  progress::-webkit-progress-bar { background: none; }
  progress::-webkit-progress-value { background: #b06031; }
  progress::-moz-progress-bar { background: #b06031; }
  ul { list-style: none; margin: 12px 0; padding: 0; }
  li { border-bottom: 1px solid var(--line); }
  label { display: flex; gap: 10px; align-items: center; padding: 10px 2px; cursor: pointer; }
  input { width: 18px; height: 18px; accent-color: #b06031; }
  input:checked + span { text-decoration: line-through; opacity: .5; }
`,
    body: `<h1>${words.heading}</h1>
<p id="count">${words.toTake}</p>
<progress id="bar" max="1" value="0" aria-label="${words.packed}"></progress>
<ul id="list">
${words.things
  .map((thing) => `<li><label><input type="checkbox"><span>${thing}</span></label></li>`)
  .join('\n')}
</ul>
<button id="done" type="button" hidden>${words.tell}</button>`,
    script: `  const packed = new Set();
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
`,
  });

/**
 * With two things ticked, the count reads “2 of 6 packed” and the bar stands at 2 / 6.
 */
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

/**
 * The placeholders keep their English names, because the script looks for exactly {packed} and
 * {all}. It replaces only the first of each.
 */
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

interface BudgetWords {
  /**
   * Also the locale in which the script writes the sum, so it must be a valid language tag: “en”
   * turns 1450 into 1,450.
   */
  language: string;
  title: string;
  heading: string;
  about: string;
  /**
   * Needs at least one line: the script clones the first row as the pattern for added and restored
   * ones, and would fail at once on an empty list.
   */
  lines: [what: string, amount: number][];
  what: string;
  amount: string;
  add: string;
  sum: string;
  tell: string;
  told: string;
}

/**
 * Gives the sum that stands in the page before its script runs. The script then adds up the fields
 * itself, rounding to two decimals.
 */
const sumOf = (lines: BudgetWords['lines']) => lines.reduce((sum, [, amount]) => sum + amount, 0);

/**
 * The order of the two fields matters: the script takes the first child of a row as the purpose
 * and the second as the amount, both when it saves and when it restores.
 */
const budgetLine = (words: BudgetWords, [what, amount]: [string, number]) =>
  `<li><input aria-label="${words.what}" value="${what}"><input type="number" inputmode="decimal" min="0" step="any" aria-label="${words.amount}" value="${amount}"></li>`;

/** It adds up what stands in its lines, keeps them, and can tell the chat the sum. */
const budgetPageIn = (words: BudgetWords) =>
  pageIn({
    ...words,
    styles: `  ul { list-style: none; margin: 0 0 12px; padding: 0; }
  li { display: flex; gap: 8px; padding: 5px 0; }
  input { box-sizing: border-box; min-width: 0; flex: 1; padding: 9px 10px; border: 1px solid var(--line); border-radius: 9px; background: none; color: inherit; font: inherit; font-size: 16px; }
  input[type=number] { flex: 0 0 110px; text-align: right; }
  #sum { display: flex; justify-content: space-between; margin: 12px 0; padding-top: 12px; border-top: 1px solid var(--line); font-size: 18px; font-weight: 600; }
  #ways { display: flex; flex-wrap: wrap; gap: 8px; }
  #add { background: none; color: inherit; box-shadow: inset 0 0 0 1px var(--line); }
`,
    body: `<h1>${words.heading}</h1>
<p>${words.about}</p>
<ul id="lines">
${words.lines.map((line) => budgetLine(words, line)).join('\n')}
</ul>
<div id="sum">${words.sum} <output>${sumOf(words.lines)}</output></div>
<div id="ways">
<button id="add" type="button" hidden>${words.add}</button>
<button id="done" type="button" hidden>${words.tell}</button>
</div>`,
    script: `  const list = document.getElementById('lines');
  const empty = list.children[0].cloneNode(true);
  const read = () => [...list.children].map(({ children: [what, amount] }) => [what.value, amount.value]);
  const sum = () => Math.round(read().reduce((all, [, amount]) => all + (Number(amount) || 0), 0) * 100) / 100;
  const show = () => { document.querySelector('output').textContent = sum().toLocaleString('${words.language}'); };
  function add([what, amount]) {
    const line = empty.cloneNode(true);
    line.children[0].value = what;
    line.children[1].value = amount;
    list.append(line);
    return line;
  }
  list.oninput = () => {
    show();
    if (chat) chat.state.set('lines', read());
  };
  document.getElementById('add').hidden = false;
  document.getElementById('add').onclick = () => add(['', '']).children[0].focus();
  document.getElementById('done').hidden = !chat;
  document.getElementById('done').onclick = () =>
    chat.sendAction({ label: '${words.told}', value: { lines: read(), sum: sum() } });
  if (chat) chat.state.get('lines').then((saved) => {
    if (!saved) return;
    list.replaceChildren();
    saved.forEach(add);
    show();
  });
  show();
`,
  });

/**
 * These lines make 900 + 350 + 120 + 80 = 1450. They are only a start: once lines have been saved,
 * those replace the whole list. A cleared amount counts as 0.
 */
export const budgetPage = budgetPageIn({
  language: 'en',
  title: 'Budget',
  heading: 'This month',
  about: 'Change a line, and the sum follows.',
  lines: [
    ['Rent', 900],
    ['Food', 350],
    ['Travel', 120],
    ['Fun', 80],
  ],
  what: 'What for',
  amount: 'Amount',
  add: 'Add a line',
  sum: 'Together',
  tell: 'Tell the chat',
  told: 'My budget',
});

export const russianBudgetPage = budgetPageIn({
  language: 'ru',
  title: 'Бюджет',
  heading: 'Этот месяц',
  about: 'Измените строку, и сумма пересчитается.',
  lines: [
    ['Жильё', 900],
    ['Еда', 350],
    ['Поездки', 120],
    ['Развлечения', 80],
  ],
  what: 'На что',
  amount: 'Сумма',
  add: 'Добавить строку',
  sum: 'Вместе',
  tell: 'Рассказать в чате',
  told: 'Мой бюджет',
});
