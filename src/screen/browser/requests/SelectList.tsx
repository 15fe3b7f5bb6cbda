/*
 * Draws a select element's options as buttons and reports the pressed one to the driver by its
 * position. Disabled options stay visible but cannot be pressed, and an option without a label
 * shows a dash.
 */
import { useId } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import type { BrowserDriver } from '../browserDriver';
import type { BrowserSelectPopup } from '../browserState';

interface SelectListProps {
  list: BrowserSelectPopup;
  driver: BrowserDriver | null;
  onAnswer: () => void;
}

/**
 * The options of a select element that the user has opened. The browser's picture does not
 * contain them.
 */
export function SelectList({ list, driver, onAnswer }: SelectListProps) {
  const { t } = useI18n();
  const titleId = useId();
  const { id, options, selectedIndex } = list;
  // `index` counts from 0 in `options`, so the third option sends 2. Cancel sends -1, which no
  // option can have. The popup's `id` goes along to tell which list is answered, so the order of
  // `options` must stay as received.
  const choose = (index: number) => {
    void driver?.selectChoose(id, index);
    onAnswer();
  };
  return (
    <section className="page-request" aria-labelledby={titleId}>
      <strong id={titleId}>{t('Выберите вариант')}</strong>
      <div className="page-request__options">
        {options.map(({ label, disabled }, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: options are identified by their position
            key={index}
            type="button"
            aria-current={index === selectedIndex || undefined}
            disabled={disabled}
            onClick={() => choose(index)}
          >
            {label || '—'}
          </button>
        ))}
      </div>
      <div className="page-request__actions">
        <Button onClick={() => choose(-1)}>{t('Отмена')}</Button>
      </div>
    </section>
  );
}
