/*
 * Draws one button per browser tab and, with `canEdit`, the buttons that close and add tabs.
 * Presses become toolbar requests to the driver; the list itself is read from the stream state, so
 * a press changes nothing here until that state changes. Without control the buttons are visible
 * but disabled.
 */
import { Plus, X } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import type { BrowserTab } from './browserState';
import type { BrowserStream } from './useBrowserStream';
import './TabStrip.css';

interface TabStripProps {
  stream: BrowserStream;
  /** Whether the user can also open and close tabs. */
  canEdit?: boolean;
}

/**
 * Used for both the button's `id` and the list in `aria-owns`, which must match for the tablist to
 * own its tabs. For example, tab `t1` becomes `browser-tab-t1`.
 */
const getTabElementId = ({ tabId }: BrowserTab) => `browser-tab-${tabId}`;

/** The tabs of the bot's browser. A single tab is hidden unless tabs can be edited. */
export function TabStrip({ stream, canEdit = false }: TabStripProps) {
  const { t } = useI18n();
  const { driver, state } = stream;
  const tabs = useStore(state, (now) => now.tabs);
  const isControlling = useStore(state, ({ control }) => control.controlling);
  // This return has to stay below the hooks, because React needs the same hooks to run on each
  // render. With `canEdit`, even an empty list is drawn, so that a first tab can be added.
  if (!canEdit && tabs.length < 2) return null;

  return (
    <div className="tab-strip">
      {/* `aria-owns` is needed because a tablist may only contain tabs, but each tab here has a close button beside it. */}
      {tabs.length > 0 && (
        <span
          role="tablist"
          aria-label={t('Вкладки браузера')}
          aria-owns={tabs.map(getTabElementId).join(' ')}
        />
      )}
      {tabs.map((tab) => {
        const { tabId, title, url, active } = tab;
        return (
          <span key={tabId} className={active ? 'tab-strip__tab is-active' : 'tab-strip__tab'}>
            <button
              type="button"
              id={getTabElementId(tab)}
              role="tab"
              aria-selected={active}
              title={title || url}
              disabled={!isControlling}
              onClick={() => driver?.toolbar({ type: 'tab-select', tabId })}
            >
              {title || url.replace(/^https?:\/\//, '') || t('Новая вкладка')}
            </button>
            {canEdit && (
              <IconButton
                label={t('Закрыть вкладку')}
                disabled={!isControlling}
                onClick={() => driver?.toolbar({ type: 'tab-close', tabId })}
              >
                <X aria-hidden="true" />
              </IconButton>
            )}
          </span>
        );
      })}
      {canEdit && (
        <IconButton
          label={t('Новая вкладка')}
          disabled={!isControlling}
          onClick={() => driver?.toolbar({ type: 'tab-new' })}
        >
          <Plus aria-hidden="true" />
        </IconButton>
      )}
    </div>
  );
}
