/*
 * Runs the budget page, where sliders change the amounts and the total, the figures and the pie
 * chart follow. `render` rebuilds the sliders and then calls `renderTotals`, which is enough on
 * its own while the categories stay the same. The categories start as the global `sample`, and
 * saved amounts or new data from the canvas can change them later.
 */
import {
  bridge,
  escapeText,
  find,
  formatMoney,
  loadState,
  onItems,
  saveState,
  sendChoice,
  setContent,
} from './page.js';

const colours = ['#c9a96e', '#86a892', '#c98b73', '#7f9fb5', '#a98aa8', '#a3a06a', '#b9786f'];
/**
 * Starts again from the first colour after the seventh category, so the list and the chart agree
 * for any number of them.
 */
const getColour = (index) => colours[index % colours.length];

/**
 * Accepts several field names, because new data may not use the short ones of the sample. Without
 * a `max`, the slider ends at three times the amount but at least at 1,000: an amount of 500 gives
 * 1,500, and 100 gives 1,000. An amount that is not a number becomes 0.
 */
const parseCategory = (item) => {
  const amount = Number(item.v ?? item.value ?? item.amount) || 0;
  const name = item.k ?? item.name ?? item.category;
  return { name: String(name ?? ''), amount, max: Number(item.max) || Math.max(1000, 3 * amount) };
};

let categories = sample.map(parseCategory);
/**
 * Set by a slider or by new data, so that saved amounts that arrive later do not overwrite either.
 */
let isEdited = false;
let chart = null;

const sumAmounts = () => categories.reduce((sum, { amount }) => sum + amount, 0);

/**
 * Reads the colours from the CSS variables on each call, so a redraw after a theme change picks up
 * the new ones.
 */
function renderChart() {
  const style = getComputedStyle(document.documentElement);
  const colour = (name) => style.getPropertyValue(name).trim();
  try {
    chart ??= echarts.init(find('#chart'));
  } catch {
    // Without the chart library, the list still shows all amounts.
    return;
  }
  chart.setOption({
    tooltip: {
      trigger: 'item',
      valueFormatter: formatMoney,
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
          // Narrow charts have no labels. The list shows the same names.
          show: find('#chart').clientWidth > 420,
          color: colour('--text'),
          // With the sample, flights are 850 of 3,800, or 22.37 percent, and the label shows 22 %.
          formatter: ({ name, percent }) => `${name}\n${Math.round(percent)} %`,
          lineHeight: 17,
        },
        labelLine: { length: 10, length2: 6, lineStyle: { color: colour('--quiet') } },
        data: categories.map(({ name, amount }, index) => ({
          name,
          value: amount,
          itemStyle: { color: getColour(index) },
        })),
      },
    ],
  });
}

function renderTotals() {
  find('#total').textContent = formatMoney(sumAmounts());
  categories.forEach(({ amount }, index) => {
    find(`#amount${index}`).textContent = formatMoney(amount);
  });
  renderChart();
}

/**
 * The amount elements are created empty, so `renderTotals` must run after the list is in the page.
 */
function render() {
  setContent(
    '#list',
    categories
      .map(
        ({ name, amount, max }, index) => `<label class="category">
          <span class="row"><span><i class="dot" style="background:${getColour(index)}"></i>${escapeText(name)}</span><b id="amount${index}"></b></span>
          <input type="range" min="0" max="${max}" step="50" value="${amount}" data-key="${index}">
        </label>`,
      )
      .join(''),
  );
  renderTotals();
}

// Does not call `render`, because that would replace the slider while the user is dragging it.
find('#list').addEventListener('input', ({ target }) => {
  isEdited = true;
  categories[target.dataset.key].amount = Number(target.value);
  // Saves the amounts without names, so loading them matches the categories by position.
  saveState(
    'budget',
    categories.map(({ amount }) => amount),
  );
  renderTotals();
});
find('#approve').addEventListener('click', () =>
  sendChoice(
    texts.choose,
    Object.fromEntries(categories.map(({ name, amount }) => [name, amount])),
  ),
);
onItems(['budget', 'categories'], (items) => {
  isEdited = true;
  categories = items.map(parseCategory);
  render();
});
// A chart is created only when `chart` is null, so the old one is disposed and cleared before
// drawing again.
bridge?.onTheme?.(() => {
  chart?.dispose();
  chart = null;
  renderChart();
});
// Draws again after resizing, because the labels depend on whether the chart is wider than 420
// pixels.
window.addEventListener('resize', () => {
  chart?.resize();
  renderChart();
});

render();
loadState('budget').then((amounts) => {
  if (isEdited || !Array.isArray(amounts)) return;
  categories.forEach((category, index) => {
    // If fewer amounts were saved than there are categories, the remaining ones keep their current
    // amounts.
    category.amount = amounts[index] ?? category.amount;
  });
  render();
});
