import { Maximize2, Minimize2 } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { PageWay } from '../browser/PageWay';
import { TabStrip } from '../browser/TabStrip';
import type { BrowserStream } from '../browser/useBrowserStream';

interface BrowserBarProps {
  stream: BrowserStream;
  isWhole: boolean;
  onWhole: (isWhole: boolean) => void;
}

/** The bar of a browser: its tabs, the way back, and the address. */
export function BrowserBar({ stream, isWhole, onWhole }: BrowserBarProps) {
  const { t } = useI18n();
  return (
    <div className="comp589-bar">
      <TabStrip stream={stream} isFull />
      <div>
        <PageWay stream={stream} />
        <IconButton
          label={isWhole ? t('Свернуть') : t('Во весь экран')}
          onClick={() => onWhole(!isWhole)}
        >
          {isWhole ? <Minimize2 aria-hidden="true" /> : <Maximize2 aria-hidden="true" />}
        </IconButton>
      </div>
    </div>
  );
}
