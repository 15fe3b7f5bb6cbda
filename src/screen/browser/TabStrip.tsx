import { Plus, X } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import type { BrowserTab } from './types';
import type { BrowserStream } from './useBrowserStream';
import './TabStrip.css';

interface TabStripProps {
  stream: BrowserStream;
  /** Tabs can also be opened and closed. */
  isFull?: boolean;
}

const idOf = ({ tabId }: BrowserTab) => `browser-tab-${tabId}`;

/** The tabs of the bot's browser. A single one needs no choice. */
export function TabStrip({ stream, isFull = false }: TabStripProps) {
  const { t } = useI18n();
  const { driver, state } = stream;
  const tabs = useStore(state, (now) => now.tabs);
  const isControlling = useStore(state, ({ control }) => control.controlling);
  if (!isFull && tabs.length < 2) return null;

  return (
    <div className="tab-strip">
      {/* The list holds nothing but tabs, though a button stands behind each. */}
      {tabs.length > 0 && (
        <span
          role="tablist"
          aria-label={t('Вкладки браузера')}
          aria-owns={tabs.map(idOf).join(' ')}
        />
      )}
      {tabs.map((tab) => {
        const { tabId, title, url, active } = tab;
        return (
          <span key={tabId} className={active ? 'tab-strip__tab is-active' : 'tab-strip__tab'}>
            <button
              type="button"
              id={idOf(tab)}
              role="tab"
              aria-selected={active}
              title={title || url}
              disabled={!isControlling}
              onClick={() => driver?.toolbar({ type: 'tab-select', tabId })}
            >
              {title || url.replace(/^https?:\/\//, '') || t('Новая вкладка')}
            </button>
            {isFull && (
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
      {isFull && (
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
