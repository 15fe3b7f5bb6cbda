/*
 * Lays out the tab strip and the page navigation of one stream, next to a button that toggles the
 * maximized view. It holds no state of its own: the parent passes `isMaximized`, and the label and
 * icon of the button follow it.
 */
import { Maximize2, Minimize2 } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { PageNavigation } from '../browser/PageNavigation';
import { TabStrip } from '../browser/TabStrip';
import type { BrowserStream } from '../browser/useBrowserStream';

interface BrowserBarProps {
  stream: BrowserStream;
  isMaximized: boolean;
  /**
   * Receives the state that the click asks for, not the current one: `true` means maximize.
   */
  onMaximize: (isWhole: boolean) => void;
}

/** The tabs, navigation buttons and address field of the browser. */
export function BrowserBar({ stream, isMaximized, onMaximize }: BrowserBarProps) {
  const { t } = useI18n();
  return (
    <div className="comp589-bar">
      <TabStrip stream={stream} canEdit />
      <div>
        <PageNavigation stream={stream} />
        <IconButton
          label={isMaximized ? t('Свернуть') : t('Во весь экран')}
          onClick={() => onMaximize(!isMaximized)}
        >
          {isMaximized ? <Minimize2 aria-hidden="true" /> : <Maximize2 aria-hidden="true" />}
        </IconButton>
      </div>
    </div>
  );
}
