/*
 * Provides the buttons that open the bot's screen, the chat's activity and a second chat. The
 * first two take their pressed state from the shared side panel store. The split button has no
 * such store: it sends a page event to toggle and learns the result from another one.
 */
import { Activity, Columns2, MonitorPlay } from 'lucide-react';
import { useEffect, useState } from 'react';
import { SPLIT_MIN_VIEWPORT } from '../../content/canvas/openCanvas';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { CountBadge } from '../../shell/kit/CountBadge';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { useChat } from '../ChatParts';
import { useWindowWidth } from '../split/useWindowWidth';

/** Opens the bot's screen in the side panel. */
export function ScreenButton() {
  const { t } = useI18n();
  const { callbacks } = useWorkspace();
  // A closed panel counts as having no tab. Otherwise the button could look pressed because of the
  // tab that was last open.
  const tab = useStore(sidePanel.state, (state) => (state.open ? state.tab : ''));
  const badge = useStore(sidePanel.state, (state) => state.badge);
  return (
    <IconButton
      className="chat-live577"
      data-chat-live577
      data-fold="2"
      label={badge > 0 ? t('Экран бота · есть новое') : t('Экран бота')}
      aria-pressed={tab === 'live'}
      onClick={callbacks.onShowScreen}
    >
      <MonitorPlay aria-hidden="true" />
      {badge > 0 && <CountBadge className="count--over" value={badge} max={9} data-live-badge577 />}
    </IconButton>
  );
}

/** Opens the chat's activity in the side panel. */
export function ActivityButton() {
  const { t } = useI18n();
  const { engine } = useChat();
  const hasBot = useStore(engine, (state) => state.selectedBot !== null);
  const tab = useStore(sidePanel.state, (state) => (state.open ? state.tab : ''));
  if (!hasBot) return null;
  return (
    <IconButton
      className="chat-activity579"
      data-chat-activity579
      data-fold="4"
      label={t('Активность чата')}
      aria-pressed={tab === 'activity'}
      onClick={sidePanel.openSidePanelActivity}
    >
      <Activity aria-hidden="true" />
    </IconButton>
  );
}

/** Returns whether a second chat is open, or null if the window is too narrow for one. */
function useSplitState(): boolean | null {
  const hasRoom = useWindowWidth() >= SPLIT_MIN_VIEWPORT;
  // The split may have been opened before this component mounted, and its event would then be
  // missed. The attribute on the document gives the state at that time.
  const [isSplit, setIsSplit] = useState(() =>
    document.documentElement.hasAttribute('data-split-seq70'),
  );
  useEffect(
    () =>
      onPageEvent('tolva:split-state-seq70', (detail) =>
        setIsSplit(Boolean(asRecord(detail).open)),
      ),
    [],
  );
  // `isSplit` is kept up to date in a narrow window too, so it is right as soon as the window is
  // wide enough again.
  return hasRoom ? isSplit : null;
}

/**
 * A click changes nothing here directly. The label and the pressed state follow only when the
 * state event arrives.
 */
export function SplitButton() {
  const { t } = useI18n();
  const isSplit = useSplitState();
  if (isSplit === null) return null;
  return (
    <IconButton
      className="chat-split-seq70 split-toggle-seq70"
      data-split-toggle-seq70
      data-fold="4"
      label={isSplit ? t('Закрыть разделение экрана') : t('Разделить экран')}
      aria-pressed={isSplit}
      onClick={() => emitPageEvent('tolva:split-toggle-seq70')}
    >
      <Columns2 aria-hidden="true" />
    </IconButton>
  );
}
