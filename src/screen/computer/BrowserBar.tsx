import { ArrowLeft, ArrowRight, Maximize2, Minimize2, RotateCw } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { AddressField } from '../browser/AddressField';
import { TabStrip } from '../browser/TabStrip';
import type { BrowserStream } from '../browser/useBrowserStream';

interface BrowserBarProps {
  stream: BrowserStream;
  isWhole: boolean;
  onWhole: (isWhole: boolean) => void;
}

const steps = [
  { type: 'back', label: 'Назад', icon: ArrowLeft },
  { type: 'forward', label: 'Вперёд', icon: ArrowRight },
  { type: 'reload', label: 'Перезагрузить страницу', icon: RotateCw },
] as const;

/** The bar of a browser: its tabs, the way back, and the address. */
export function BrowserBar({ stream, isWhole, onWhole }: BrowserBarProps) {
  const { t } = useI18n();
  const { driver, state } = stream;
  const isControlling = useStore(state, ({ control }) => control.controlling);
  const title = useStore(state, ({ tabs }) => tabs.find((tab) => tab.active)?.title);
  return (
    <div className="comp589-bar">
      <TabStrip stream={stream} isFull />
      <div className="comp589-way">
        {steps.map(({ type, label, icon: Icon }) => (
          <IconButton
            key={type}
            label={t(label)}
            disabled={!isControlling}
            onClick={() => driver?.toolbar({ type })}
          >
            <Icon aria-hidden="true" />
          </IconButton>
        ))}
        <AddressField
          stream={stream}
          readOnly={!isControlling}
          placeholder={title || undefined}
          failure={t('Можно открыть только адрес http или https без логина и пароля в ссылке.')}
          onGo={async (url) => driver?.toolbar({ type: 'navigate', url }) ?? false}
        />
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
