import {
  bridge,
  draw,
  find,
  money,
  onItems,
  readState,
  safe,
  sendChoice,
  writeState,
} from './page.js';

const colours = ['#c9a96e', '#86a892', '#c98b73', '#7f9fb5', '#a98aa8', '#a3a06a', '#b9786f'];
const colourOf = (index) => colours[index % colours.length];

const readCategory = (item) => {
  const amount = Number(item.v ?? item.value ?? item.amount) || 0;
  const name = item.k ?? item.name ?? item.category;
  return { name: String(name ?? ''), amount, max: Number(item.max) || Math.max(1000, 3 * amount) };
};

let categories = sample.map(readCategory);
let isTouched = false;
let chart = null;

const total = () => categories.reduce((sum, { amount }) => sum + amount, 0);

function drawChart() {
  const style = getComputedStyle(document.documentElement);
  const colour = (name) => style.getPropertyValue(name).trim();
  try {
    chart ??= echarts.init(find('#chart'));
  } catch {
    // The list tells the same without the library.
    return;
  }
  chart.setOption({
    tooltip: {
      trigger: 'item',
      valueFormatter: money,
      backgroundColor: colour('--raised'),
      borderWidth: 0,
      textStyle: { color: colour('--text') },
    },
    series: [
      {
        type: 'pie',
        radius: ['45%', '72%'],
        itemStyle: { borderColor: colour('--card'), borderWidth: 3, borderRadius: 6 },
        label: {
          // The list beside the chart names them too.
          show: find('#chart').clientWidth > 420,
          color: colour('--text'),
          formatter: ({ name, percent }) => `${name}\n${Math.round(percent)} %`,
          lineHeight: 17,
        },
        labelLine: { length: 10, length2: 6, lineStyle: { color: colour('--quiet') } },
        data: categories.map(({ name, amount }, index) => ({
          name,
          value: amount,
          itemStyle: { color: colourOf(index) },
        })),
      },
    ],
  });
}

function showTotals() {
  find('#total').textContent = money(total());
  categories.forEach(({ amount }, index) => {
    find(`#amount${index}`).textContent = money(amount);
  });
  drawChart();
}

function render() {
  draw(
    '#list',
    categories
      .map(
        ({ name, amount, max }, index) => `<label class="category">
          <span class="row"><span><i class="dot" style="background:${colourOf(index)}"></i>${safe(name)}</span><b id="amount${index}"></b></span>
          <input type="range" min="0" max="${max}" step="50" value="${amount}" data-key="${index}">
        </label>`,
      )
      .join(''),
  );
  showTotals();
}

find('#list').addEventListener('input', ({ target }) => {
  isTouched = true;
  categories[target.dataset.key].amount = Number(target.value);
  writeState(
    'budget',
    categories.map(({ amount }) => amount),
  );
  showTotals();
});
find('#approve').addEventListener('click', () =>
  sendChoice(
    texts.choose,
    Object.fromEntries(categories.map(({ name, amount }) => [name, amount])),
  ),
);
onItems(['budget', 'categories'], (items) => {
  isTouched = true;
  categories = items.map(readCategory);
  render();
});
bridge?.onTheme?.(() => {
  chart?.dispose();
  chart = null;
  drawChart();
});
window.addEventListener('resize', () => {
  chart?.resize();
  drawChart();
});

render();
readState('budget').then((amounts) => {
  if (isTouched || !Array.isArray(amounts)) return;
  categories.forEach((category, index) => {
    category.amount = amounts[index] ?? category.amount;
  });
  render();
});
