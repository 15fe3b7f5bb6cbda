/*
 * Renders the category tabs as a controlled tab list: the parent owns the choice and hears about
 * clicks through `onChoose`.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { walkTabs } from '../../../shell/kit/walkTabs';
import type { AppSheetItem } from '../buildAppRows';
import { listTabs, type SheetTab } from './sheetTabs';

interface SheetTabsProps {
  rows: readonly AppSheetItem[];
  chosen: SheetTab;
  onChoose: (tab: SheetTab) => void;
}

/** The categories that hold something. */
export function SheetTabs({ rows, chosen, onChoose }: SheetTabsProps) {
  const { t } = useI18n();
  // Only the chosen tab has `tabIndex` 0, so the Tab key stops once at the list, and `walkTabs`
  // handles the key presses inside it.
  return (
    <div
      className="connect-apps__tabs"
      role="tablist"
      aria-label={t('Категории')}
      onKeyDown={walkTabs}
    >
      {listTabs(rows).map(([tab, label]) => (
        <button
          key={tab}
          type="button"
          role="tab"
          aria-selected={tab === chosen}
          tabIndex={tab === chosen ? 0 : -1}
          data-r18-cat={tab}
          onClick={() => onChoose(tab)}
        >
          {t(label)}
        </button>
      ))}
    </div>
  );
}
