import type { KeyboardEvent } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { AppSheetItem } from '../buildAppRows';
import { listTabs, type SheetTab } from './sheetTabs';

interface SheetTabsProps {
  rows: readonly AppSheetItem[];
  chosen: SheetTab;
  onChoose: (tab: SheetTab) => void;
}

const steps: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };

/** The categories that hold something. */
export function SheetTabs({ rows, chosen, onChoose }: SheetTabsProps) {
  const { t } = useI18n();
  const tabs = listTabs(rows);
  const walk = (event: KeyboardEvent<HTMLElement>) => {
    const step = steps[event.key];
    const now = tabs.findIndex(([tab]) => tab === chosen);
    const next = step && tabs.at((now + step) % tabs.length);
    if (!next) return;
    event.preventDefault();
    onChoose(next[0]);
    event.currentTarget.querySelector<HTMLElement>(`[data-r18-cat="${next[0]}"]`)?.focus();
  };
  return (
    <div className="connect-apps__tabs" role="tablist" aria-label={t('Категории')} onKeyDown={walk}>
      {tabs.map(([tab, label]) => (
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
