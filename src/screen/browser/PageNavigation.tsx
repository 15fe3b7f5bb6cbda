/*
 * Turns presses and typed addresses into toolbar requests for the stream's driver. The stream
 * state decides whether the user is in control; without control the buttons are disabled and the
 * address field is read-only.
 */
import { ArrowLeft, ArrowRight, RotateCw } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { AddressField } from './AddressField';
import type { BrowserStream } from './useBrowserStream';
import './PageNavigation.css';

/**
 * `type` serves as the React key and is sent unchanged as the request; `as const` keeps it a
 * literal type rather than a plain string. The labels are translated at render time.
 */
const navigationButtons = [
  { type: 'back', label: 'Назад', icon: ArrowLeft },
  { type: 'forward', label: 'Вперёд', icon: ArrowRight },
  { type: 'reload', label: 'Перезагрузить страницу', icon: RotateCw },
] as const;

/** The back, forward and reload buttons and the address field. */
export function PageNavigation({ stream }: { stream: BrowserStream }) {
  const { t } = useI18n();
  // `driver` can be null. A button press then does nothing, and `onGo` reports false.
  const { driver, state } = stream;
  const isControlling = useStore(state, ({ control }) => control.controlling);
  // Undefined when no tab is active. An empty title is also turned into undefined below, so no
  // blank placeholder is passed on.
  const title = useStore(state, ({ tabs }) => tabs.find((tab) => tab.active)?.title);
  return (
    <div className="comp589-way">
      {navigationButtons.map(({ type, label, icon: Icon }) => (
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
        errorText={t('Можно открыть только адрес http или https без логина и пароля в ссылке.')}
        onGo={async (url) => driver?.toolbar({ type: 'navigate', url }) ?? false}
      />
    </div>
  );
}
