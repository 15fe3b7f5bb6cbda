import {
  Activity,
  Database,
  Eye,
  FolderOpen,
  Laptop,
  type LucideIcon,
  MonitorPlay,
  RefreshCw,
  X,
} from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { useBack } from '../../shell/kit/useBack';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type SidePanelTab, sidePanel } from '../../shell/stores/sidePanel';
import { refreshActivityTab } from '../activity/refreshActivity';
import { usePanelPlace } from './usePanelPlace';
import './SidePanel.css';

interface Tab {
  id: SidePanelTab;
  label: string;
  icon: LucideIcon;
  screen: 'ScreenTab' | 'PreviewTab' | 'ActivityTab' | 'ComputerTab' | 'FilesTab' | 'DataTab';
}

const tabs: readonly Tab[] = [
  { id: 'live', label: 'Экран', icon: MonitorPlay, screen: 'ScreenTab' },
  { id: 'preview', label: 'Предпросмотр', icon: Eye, screen: 'PreviewTab' },
  { id: 'activity', label: 'Активность', icon: Activity, screen: 'ActivityTab' },
  { id: 'computer', label: 'Компьютер', icon: Laptop, screen: 'ComputerTab' },
  { id: 'files', label: 'Файлы', icon: FolderOpen, screen: 'FilesTab' },
  { id: 'data', label: 'Данные', icon: Database, screen: 'DataTab' },
];

/** The tabs scroll sideways. In the middle the open one shows its neighbours, which a mouse has no other
 * way to reach. Only they scroll: the panel still comes in, and the whole page would go along. */
const reveal = (tab: HTMLElement | null) => {
  const list = tab?.parentElement;
  if (list) list.scrollLeft = tab.offsetLeft - (list.clientWidth - tab.offsetWidth) / 2;
};

const otherWindows = '.modal-backdrop, dialog[open], [role="dialog"][aria-modal="true"]';

/** Escape belongs to what stands above the panel, and to whoever has used it already. */
function useEscape(onEscape: () => void): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || isComposingKey(event)) return;
      if (!document.querySelector(otherWindows)) onEscape();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [onEscape]);
}

/** A second chat that is opened later takes its place back. */
function useGivingWay(isInstead: boolean): void {
  const wasInstead = useRef(isInstead);
  useEffect(() => {
    if (isInstead && !wasInstead.current) sidePanel.hide();
    wasInstead.current = isInstead;
  }, [isInstead]);
}

function isPreviewed(code: unknown): boolean {
  const { tab, preview } = sidePanel.state.get();
  return tab === 'preview' && preview?.kind === 'html' && preview.payload.html === code;
}

/** Beside the chat: the bot's screen, its files and its steps, and what a message carries, large. */
export function SidePanel() {
  const { navigation } = useWorkspace();
  const isOpen = useStore(sidePanel.state, (state) => state.open);
  // A phone shows the settings or the inbox in place of the chat and all that is beside it.
  const hasChat = useStore(navigation, (state) => state.pane === 'chat');
  const [isShown, setIsShown] = useState(isOpen);
  if (isOpen && !isShown) setIsShown(true);
  // Only an opening moves, not what stands open already.
  const [isStill, setIsStill] = useState(isOpen);
  if (isStill && !isOpen) setIsStill(false);
  if (!isShown || !hasChat) return null;
  return <OpenPanel isStill={isStill} isLeaving={!isOpen} onLeft={() => setIsShown(false)} />;
}

interface OpenPanelProps {
  isStill: boolean;
  isLeaving: boolean;
  onLeft: () => void;
}

function OpenPanel({ isStill, isLeaving, onLeft }: OpenPanelProps) {
  const { t } = useI18n();
  const current = useStore(sidePanel.state, (state) => state.tab);
  const place = usePanelPlace();
  const isDocked = place !== 'above';
  useGivingWay(place === 'instead');
  useEscape(sidePanel.closeSidePanel);
  // A page that is opened large from here would lie below, or stand there twice.
  useEffect(
    () =>
      onPageEvent('tolva:canvas-open-seq70', (request) => {
        if (!isDocked || isPreviewed(asRecord(request).code)) sidePanel.hide();
      }),
    [isDocked],
  );
  useBack(isDocked || isLeaving ? null : sidePanel.closeSidePanel);
  const open = tabs.find(({ id }) => id === current);
  const placeClass = { beside: '', instead: ' is-instead', above: ' is-over' }[place];
  const state = `${placeClass}${isLeaving ? ' is-leaving' : ''}${isStill ? ' is-still' : ''}`;
  return (
    <>
      <button
        type="button"
        className={`side577-scrim${state}`}
        aria-label={t('Закрыть панель')}
        tabIndex={-1}
        onClick={sidePanel.closeSidePanel}
      />
      <aside
        className={`side577${state}`}
        data-side577=""
        data-side577-tab={current}
        aria-label={t('Боковая панель: экран и предпросмотр')}
        onAnimationEnd={({ target, currentTarget }) => {
          if (isLeaving && target === currentTarget) onLeft();
        }}
      >
        <header className="side577-head">
          <div className="side577-tabs" role="tablist" aria-label={t('Режим панели')}>
            {tabs.map(({ id, label, icon: Icon }) => (
              <button
                key={id}
                ref={id === current ? reveal : undefined}
                type="button"
                role="tab"
                aria-selected={id === current}
                aria-label={t(label)}
                title={t(label)}
                className={id === current ? 'is-active' : undefined}
                {...{ [`data-side577-tab-${id}`]: '' }}
                onClick={() => sidePanel.setSidePanelTab(id)}
              >
                <Icon aria-hidden="true" />
                <span>{t(label)}</span>
              </button>
            ))}
          </div>
          {current === 'activity' && (
            <IconButton
              data-act579-refresh=""
              label={t('Обновить активность')}
              onClick={refreshActivityTab}
            >
              <RefreshCw aria-hidden="true" />
            </IconButton>
          )}
          <IconButton
            data-side577-close=""
            label={t('Закрыть панель')}
            onClick={sidePanel.closeSidePanel}
          >
            <X aria-hidden="true" />
          </IconButton>
        </header>
        <div className="side577-body" role="tabpanel">
          {open && <Screen key={open.id} name={open.screen} />}
        </div>
      </aside>
    </>
  );
}
