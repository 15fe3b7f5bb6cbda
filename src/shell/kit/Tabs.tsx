import type { ReactNode } from 'react';
import { handleTabListKey } from './tabListKeys';
import './Tabs.css';

interface TabsProps<Id extends string> {
  /** The accessible name. */
  label: string;
  tabs: readonly { id: Id; label: ReactNode }[];
  chosen: Id;
  onChoose: (id: Id) => void;
  /** The id of the panel below. `tabId()` of the chosen tab labels the panel. */
  panelId?: string;
  /** The name of a data attribute that holds the id of each tab. */
  dataAttribute?: `data-${string}`;
  className?: string;
}

export const tabId = (panelId: string, tab: string): string => `${panelId}-${tab}`;

/** A list of tabs, which also works with the arrow keys. */
export function Tabs<Id extends string>({
  label,
  tabs,
  chosen,
  onChoose,
  panelId,
  dataAttribute,
  className = 'tabs',
}: TabsProps<Id>) {
  return (
    <div className={className} role="tablist" aria-label={label} onKeyDown={handleTabListKey}>
      {tabs.map((tab) => (
        <button
          key={tab.id}
          type="button"
          role="tab"
          id={panelId && tabId(panelId, tab.id)}
          aria-selected={tab.id === chosen}
          aria-controls={panelId}
          tabIndex={tab.id === chosen ? 0 : -1}
          {...(dataAttribute && { [dataAttribute]: tab.id })}
          onClick={() => onChoose(tab.id)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}
