import {
  Ellipsis,
  LayoutPanelLeft,
  ListChecks,
  type LucideIcon,
  MessageCircle,
  MonitorSmartphone,
} from 'lucide-react';
import type { TabId } from '../startRoute';
import { useTmaText } from '../useTmaText';

/** The tabs in their displayed order. */
export const tabs: Record<TabId, { label: string; icon: LucideIcon }> = {
  chat: { label: 'Чат', icon: MessageCircle },
  tasks: { label: 'Задачи', icon: ListChecks },
  screens: { label: 'Экраны', icon: MonitorSmartphone },
  canvas: { label: 'Canvas', icon: LayoutPanelLeft },
  more: { label: 'Ещё', icon: Ellipsis },
};
const tabIds = Object.keys(tabs) as TabId[];

interface TabBarProps {
  current: TabId;
  /** At least one bot is working. */
  isBusy: boolean;
  onOpen: (tab: TabId) => void;
}

export function TabBar({ current, isBusy, onOpen }: TabBarProps) {
  const getText = useTmaText();
  return (
    <div className="tma73-tabs" role="tablist" data-tma73-tabs="" aria-label="Tolva">
      {tabIds.map((id) => {
        const { label, icon: Icon } = tabs[id];
        return (
          <button
            key={id}
            type="button"
            role="tab"
            className={`tma73-tab${id === current ? ' is-active' : ''}`}
            aria-selected={id === current}
            data-tma73-tab-btn={id}
            onClick={() => onOpen(id)}
          >
            <span>
              <Icon aria-hidden />
              {id === 'tasks' && isBusy && <i className="tma73-dot" />}
            </span>
            {getText(label)}
          </button>
        );
      })}
    </div>
  );
}
