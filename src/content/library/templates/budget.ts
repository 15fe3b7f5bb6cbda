/*
 * Describes the budget template: its strings and sample data in two languages, and the styles and
 * markup around a page script that is imported as text. The script finds elements by the ids
 * `total`, `chart`, `list` and `approve`, so a renamed id must change in both places. The list
 * starts empty because the script fills it.
 */
import script from './budgetPage.js?raw';
import type { TemplateSource } from './types';

const texts = {
  ru: {
    intro: 'Двигайте суммы, пока смета не сойдётся.',
    total: 'Итого',
    chart: 'Доли расходов',
    choose: 'Утвердить смету',
  },
  en: {
    intro: 'Move the amounts until the budget fits.',
    total: 'Total',
    chart: 'Shares of the budget',
    choose: 'Approve the budget',
  },
};

/**
 * `k` is the name, `v` the starting amount and `max` the end of the slider. The amounts are
 * multiples of 50, the step of the sliders, and add up to 3,800.
 */
const sample = {
  ru: [
    { k: 'Перелёт', v: 850, max: 3000 },
    { k: 'Отель', v: 1700, max: 5000 },
    { k: 'Рестораны', v: 600, max: 2000 },
    { k: 'Впечатления', v: 450, max: 2000 },
    { k: 'Трансферы', v: 200, max: 1000 },
  ],
  en: [
    { k: 'Flights', v: 850, max: 3000 },
    { k: 'Hotel', v: 1700, max: 5000 },
    { k: 'Restaurants', v: 600, max: 2000 },
    { k: 'Experiences', v: 450, max: 2000 },
    { k: 'Transfers', v: 200, max: 1000 },
  ],
};

/**
 * The chart is drawn into an empty element, which would have no height without the rule for
 * `#chart`.
 */
const style = `
.split {
  display: grid;
  grid-template-columns: repeat(auto-fit, minmax(min(100%, 320px), 1fr));
  gap: 16px;
}

#chart {
  height: 320px;
}

#total {
  font-size: 30px;
}

.category {
  display: block;
  padding: 6px 0;
}

.dot {
  display: inline-block;
  width: 10px;
  height: 10px;
  margin-right: 9px;
  border-radius: 50%;
}
`;

export const budget: TemplateSource<(typeof texts)['ru']> = {
  id: 'vtc-budget',
  title: 'Смета и бюджет поездки',
  titleEn: 'Trip budget',
  category: 'finance',
  description: 'Диаграмма расходов и ползунки по категориям',
  descriptionEn: 'Spending chart and category sliders',
  dataKey: 'budget',
  library: 'echarts',
  texts,
  sample,
  scripts: [script],
  style,
  // Receives the strings of one language. The total is a status region, so screen readers can
  // announce it when a slider moves.
  markup: (t) => `<div class="split">
  <section class="card">
    <p><span class="muted">${t.total}</span><br><span class="big" id="total" role="status"></span></p>
    <div id="chart" role="img" aria-label="${t.chart}"></div>
  </section>
  <section class="card">
    <div id="list"></div>
    <button type="button" class="btn" id="approve">${t.choose}</button>
  </section>
</div>`,
};
