/*
 * Draws the data of a chart node as bars made of plain elements. The height from readChart is used
 * as a percentage of the bar area, so 50 fills half of it. With the role "img" the chart is
 * announced as one image, which is why it needs a label.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import type { WidgetPartProps } from './WidgetNodeView';
import { readChart } from './widgetData';
import { widgetTextProp } from './widgetProps';

export function WidgetChart({ node }: WidgetPartProps) {
  const { t } = useI18n();
  const bars = readChart(node);
  // Without bars a note takes the place of the chart, so no empty image is announced.
  if (bars.length === 0) return <p className="widget-note">{t('Нет данных для диаграммы')}</p>;
  return (
    <div
      className="widget-chart"
      role="img"
      aria-label={widgetTextProp(node, 'label') || t('Диаграмма')}
    >
      {bars.map(({ category, value, height }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two bars may have the same category
        <div key={at} className="widget-chart__column">
          <div className="widget-chart__area">
            <div className="widget-chart__bar" style={{ height: `${height}%` }} />
          </div>
          <span>{category}</span>
          <small>{value}</small>
        </div>
      ))}
    </div>
  );
}
