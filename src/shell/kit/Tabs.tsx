import type { ReactNode } from 'react';
import { walkTabs } from './walkTabs';
import './Tabs.css';

interface TabsProps<Id extends string> {
  /** Names the choice to those who do not see it. */
  label: string;
  tabs: readonly { id: Id; label: ReactNode }[];
  chosen: Id;
  onChoose: (id: Id) => void;
  /** The panel below. It is named by `tabId()` of the chosen tab. */
  panelId?: string;
  /** Carries the id of each tab. */
  mark?: `data-${string}`;
  className?: string;
}

export const tabId = (panelId: string, tab: string): string => `${panelId}-${tab}`;

/** The choice between the panels of a screen, by the arrows too. */
export function Tabs<Id extends string>({
  label,
  tabs,
  chosen,
  onChoose,
  panelId,
  mark,
  className = 'tabs',
}: TabsProps<Id>) {
  return (
    <div className={className} role="tablist" aria-label={label} onKeyDown={walkTabs}>
      {tabs.map((tab) => (
        <button
          key={tab.id}
          type="button"
          role="tab"
          id={panelId && tabId(panelId, tab.id)}
          aria-selected={tab.id === chosen}
          aria-controls={panelId}
          tabIndex={tab.id === chosen ? 0 : -1}
          {...(mark && { [mark]: tab.id })}
          onClick={() => onChoose(tab.id)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}
