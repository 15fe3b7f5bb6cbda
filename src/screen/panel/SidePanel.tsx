import {
  Activity,
  Database,
  Eye,
  FolderOpen,
  Laptop,
  type LucideIcon,
  MonitorPlay,
  X,
} from 'lucide-react';
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { useBack } from '../../shell/kit/useBack';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type SidePanelTab, sidePanel } from '../../shell/stores/sidePanel';
import { refreshActivityTab } from '../activity/refreshActivity';
import { MIN_CHAT_WIDTH, usePanelPosition } from './usePanelPosition';
import './SidePanel.css';

interface TabDefinition {
  id: SidePanelTab;
  label: string;
  icon: LucideIcon;
  screen: 'ScreenTab' | 'PreviewTab' | 'ActivityTab' | 'ComputerTab' | 'FilesTab' | 'DataTab';
}

const tabs: readonly TabDefinition[] = [
  { id: 'live', label: 'Экран', icon: MonitorPlay, screen: 'ScreenTab' },
  { id: 'preview', label: 'Предпросмотр', icon: Eye, screen: 'PreviewTab' },
  { id: 'activity', label: 'Активность', icon: Activity, screen: 'ActivityTab' },
  { id: 'computer', label: 'Компьютер', icon: Laptop, screen: 'ComputerTab' },
  { id: 'files', label: 'Файлы', icon: FolderOpen, screen: 'FilesTab' },
  { id: 'data', label: 'Данные', icon: Database, screen: 'DataTab' },
];

/**
 * Scrolls the open tab to the middle, so that the user can see and click its neighbours.
 * `scrollIntoView` would also scroll the page while the panel slides in.
 */
const scrollTabIntoView = (tab: HTMLElement | null) => {
  const list = tab?.parentElement;
  if (list) list.scrollLeft = tab.offsetLeft - (list.clientWidth - tab.offsetWidth) / 2;
};

const modalSelector = '.modal-backdrop, dialog[open], [role="dialog"][aria-modal="true"]';

/**
 * Calls `onEscape` when the user presses Escape, unless a dialog is open above the panel or
 * another handler has used the key.
 */
function useEscape(onEscape: () => void): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || isComposingKey(event)) return;
      if (!document.querySelector(modalSelector)) onEscape();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [onEscape]);
}

/** Hides the panel when it would have to replace a second chat that was opened after it. */
function useHideForSecondChat(isInstead: boolean): void {
  const wasReplacing = useRef(isInstead);
  useEffect(() => {
    if (isInstead && !wasReplacing.current) sidePanel.hide();
    wasReplacing.current = isInstead;
  }, [isInstead]);
}

function isPreviewed(code: unknown): boolean {
  const { tab, preview } = sidePanel.state.get();
  return tab === 'preview' && preview?.kind === 'html' && preview.payload.html === code;
}

/**
 * The panel beside the chat with the bot's screen, files and steps, and large previews of message
 * content.
 */
export function SidePanel() {
  const { navigation } = useWorkspace();
  const isOpen = useStore(sidePanel.state, (state) => state.open);
  // On phones the settings or the inbox replace the chat together with this panel.
  const hasChat = useStore(navigation, (state) => state.pane === 'chat');
  const [isShown, setIsShown] = useState(isOpen);
  if (isOpen && !isShown) setIsShown(true);
  // Animates only the opening. A panel that is already open when the page loads appears at once.
  const [isStatic, setIsStatic] = useState(isOpen);
  if (isStatic && !isOpen) setIsStatic(false);
  if (!isShown || !hasChat) return null;
  return <OpenPanel isStatic={isStatic} isClosing={!isOpen} onClosed={() => setIsShown(false)} />;
}

interface OpenPanelProps {
  isStatic: boolean;
  isClosing: boolean;
  onClosed: () => void;
}

function OpenPanel({ isStatic, isClosing, onClosed }: OpenPanelProps) {
  const { t } = useI18n();
  const current = useStore(sidePanel.state, (state) => state.tab);
  const position = usePanelPosition();
  const isDocked = position !== 'above';
  useHideForSecondChat(position === 'instead');
  useEscape(sidePanel.closeSidePanel);
  // Hides the panel when one of its pages opens in the canvas. The page would be covered or shown
  // twice otherwise.
  useEffect(
    () =>
      onPageEvent('tolva:canvas-open-seq70', (request) => {
        if (!isDocked || isPreviewed(asRecord(request).code)) sidePanel.hide();
      }),
    [isDocked],
  );
  useBack(isDocked || isClosing ? null : sidePanel.closeSidePanel);
  const open = tabs.find(({ id }) => id === current);
  const placeClass = { beside: '', instead: ' is-instead', above: ' is-over' }[position];
  const state = `${placeClass}${isClosing ? ' is-leaving' : ''}${isStatic ? ' is-still' : ''}`;
  return (
    <>
      <button
        type="button"
        className={`side577-scrim${state}`}
        aria-label={t('Закрыть панель')}
        tabIndex={-1}
        onMouseDown={preventFocusLoss}
        onClick={sidePanel.closeSidePanel}
      />
      <aside
        className={`side577${state}`}
        style={{ '--min-chat-width': `${MIN_CHAT_WIDTH}px` } as CSSProperties}
        data-side577=""
        data-sheet={position === 'above' ? '' : undefined}
        data-side577-tab={current}
        aria-label={t('Боковая панель: экран и предпросмотр')}
        onAnimationEnd={({ target, currentTarget }) => {
          if (isClosing && target === currentTarget) onClosed();
        }}
      >
        <header className="side577-head">
          <div className="side577-tabs scroll-fade" role="tablist" aria-label={t('Режим панели')}>
            {tabs.map(({ id, label, icon: Icon }) => (
              <button
                key={id}
                ref={id === current ? scrollTabIntoView : undefined}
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
            <RefreshButton
              isIconOnly
              data-act579-refresh=""
              label={t('Обновить активность')}
              onRefresh={refreshActivityTab}
            />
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
