/**
 * Builds a packing list and a budget as complete HTML pages, each in English and Russian, once
 * when the module loads. The two create functions put their texts into markup, styles and a
 * script, and createPage sets these into a shared frame. In the browser, the script saves and
 * sends through `window.tolvaCanvas`; without it the page still works, but keeps nothing and hides
 * its send button. The texts go in as they are, so they must be valid HTML, and those used in the
 * script may contain no apostrophe.
 */
interface PackingTexts {
  language: string;
  title: string;
  heading: string;
  /**
   * Each thing becomes a row, and its text is also its key in the saved state. Two equal texts
   * would be ticked together and counted once.
   */
  things: string[];
  /**
   * Visible only until the script runs and puts `count` in its place.
   */
  toTake: string;
  /** The text that shows the progress, with the placeholders `{packed}` and `{all}`. */
  count: string;
  /**
   * The name of the progress bar for screen readers.
   */
  packed: string;
  sendButton: string;
  /**
   * The label of the action that goes to the chat, together with the list of packed things.
   */
  sentMessage: string;
}

/**
 * The parts that differ between the pages. `script` runs after the body exists and after `chat` is
 * declared, so it can use both, but it must expect `chat` to be undefined.
 */
interface PageParts {
  language: string;
  title: string;
  styles: string;
  body: string;
  script: string;
}

/** A small app in one readable HTML file. */
const createPage = ({ language, title, styles, body, script }: PageParts) => `<!doctype html>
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

/** A packing list that saves its ticks and can send the packed items to the chat. */
const createPackingPage = (texts: PackingTexts) =>
  createPage({
    ...texts,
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
    body: `<h1>${texts.heading}</h1>
<p id="count">${texts.toTake}</p>
<progress id="bar" max="1" value="0" aria-label="${texts.packed}"></progress>
<ul id="list">
${texts.things
  .map((thing) => `<li><label><input type="checkbox"><span>${thing}</span></label></li>`)
  .join('\n')}
</ul>
<button id="done" type="button" hidden>${texts.sendButton}</button>`,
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
    document.getElementById('count').textContent = '${texts.count}'
      .replace('{packed}', packed.size).replace('{all}', rows.length);
    document.getElementById('bar').value = packed.size / rows.length;
    for (const row of rows) {
      row.querySelector('input').checked = packed.has(row.textContent);
    }
  }
  document.getElementById('done').hidden = !chat;
  document.getElementById('done').onclick = () =>
    chat.sendAction({ label: '${texts.sentMessage}', value: { packed: [...packed] } });
  if (chat) chat.state.get('packed').then((saved) => {
    for (const thing of saved || []) packed.add(thing);
    show();
  });
  show();
`,
  });

/**
 * `toTake` names the number of things by hand, so change it together with `things`. With two of
 * them ticked, the text becomes “2 of 6 packed” and the bar stands at 2 / 6.
 */
export const packingPage = createPackingPage({
  language: 'en',
  title: 'Packing list',
  heading: 'A weekend by the sea',
  things: ['Rain jacket', 'Warm socks', 'Swimming things', 'Charger', 'A good book', 'Tea'],
  toTake: '6 things to pack',
  count: '{packed} of {all} packed',
  packed: 'Packed',
  sendButton: 'Tell the chat',
  sentMessage: 'My packing list',
});

/**
 * The placeholders may stand in any order, but each only once, because the script replaces just
 * the first of each. Two ticks give “Собрано 2 из 6”.
 */
export const russianPackingPage = createPackingPage({
  language: 'ru',
  title: 'Список вещей',
  heading: 'Выходные у моря',
  things: ['Дождевик', 'Тёплые носки', 'Купальные вещи', 'Зарядка', 'Хорошая книга', 'Чай'],
  toTake: 'Взять с собой: 6',
  count: 'Собрано {packed} из {all}',
  packed: 'Собрано',
  sendButton: 'Рассказать в чате',
  sentMessage: 'Мой список вещей',
});

interface BudgetTexts {
  /**
   * Sets the language of the page and also the number format of the sum, so it must be a language
   * tag that `toLocaleString` accepts.
   */
  language: string;
  title: string;
  heading: string;
  about: string;
  /**
   * Needs at least one line: the script copies the first one as the pattern for every line that it
   * adds.
   */
  lines: [what: string, amount: number][];
  /**
   * This and `amount` name the two inputs of a line for screen readers, as the inputs have no
   * visible labels.
   */
  what: string;
  amount: string;
  /**
   * The button stays hidden until the script shows it, since it could do nothing without the
   * script.
   */
  add: string;
  sum: string;
  sendButton: string;
  sentMessage: string;
}

/**
 * Gives the total that stands in the HTML before the script runs; after that the script adds up
 * the inputs itself.
 */
const sumOf = (lines: BudgetTexts['lines']) => lines.reduce((sum, [, amount]) => sum + amount, 0);

/**
 * The order of the two inputs matters: the script reads and fills them by position, first the
 * purpose and then the amount. A double quote in `what` would end the attribute.
 */
const budgetLine = (texts: BudgetTexts, [what, amount]: [string, number]) =>
  `<li><input aria-label="${texts.what}" value="${what}"><input type="number" inputmode="decimal" min="0" step="any" aria-label="${texts.amount}" value="${amount}"></li>`;

/** A budget that adds up its lines, saves them and can send the sum to the chat. */
const createBudgetPage = (texts: BudgetTexts) =>
  createPage({
    ...texts,
    styles: `  ul { list-style: none; margin: 0 0 12px; padding: 0; }
  li { display: flex; gap: 8px; padding: 5px 0; }
  input { box-sizing: border-box; min-width: 0; flex: 1; padding: 9px 10px; border: 1px solid var(--line); border-radius: 9px; background: none; color: inherit; font: inherit; font-size: 16px; }
  input[type=number] { flex: 0 0 110px; text-align: right; }
  #sum { display: flex; justify-content: space-between; margin: 12px 0; padding-top: 12px; border-top: 1px solid var(--line); font-size: 18px; font-weight: 600; }
  #ways { display: flex; flex-wrap: wrap; gap: 8px; }
  #add { background: none; color: inherit; box-shadow: inset 0 0 0 1px var(--line); }
`,
    body: `<h1>${texts.heading}</h1>
<p>${texts.about}</p>
<ul id="lines">
${texts.lines.map((line) => budgetLine(texts, line)).join('\n')}
</ul>
<div id="sum">${texts.sum} <output>${sumOf(texts.lines)}</output></div>
<div id="ways">
<button id="add" type="button" hidden>${texts.add}</button>
<button id="done" type="button" hidden>${texts.sendButton}</button>
</div>`,
    script: `  const list = document.getElementById('lines');
  const empty = list.children[0].cloneNode(true);
  const read = () => [...list.children].map(({ children: [what, amount] }) => [what.value, amount.value]);
  const sum = () => Math.round(read().reduce((all, [, amount]) => all + (Number(amount) || 0), 0) * 100) / 100;
  const show = () => { document.querySelector('output').textContent = sum().toLocaleString('${texts.language}'); };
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
    chat.sendAction({ label: '${texts.sentMessage}', value: { lines: read(), sum: sum() } });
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
 * The first total is 900 + 350 + 120 + 80 = 1450, which the script then shows as 1,450. It rounds
 * sums to two decimals, so 0.1 + 0.2 gives 0.3, and counts an empty amount as 0. Typing in any
 * line saves all of them, while a newly added line is saved only once something is typed. Saved
 * lines replace the ones given here.
 */
export const budgetPage = createBudgetPage({
  language: 'en',
  title: 'Budget',
  heading: 'This month',
  about: 'Change a line, and the total updates.',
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
  sendButton: 'Tell the chat',
  sentMessage: 'My budget',
});

/**
 * Has the same amounts as the English page, but the script groups the digits in the Russian way,
 * with a space instead of a comma. Both scripts save under the name `lines`, as pairs of strings
 * from the inputs, so the format must stay the same for both.
 */
export const russianBudgetPage = createBudgetPage({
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
  sendButton: 'Рассказать в чате',
  sentMessage: 'Мой бюджет',
});
