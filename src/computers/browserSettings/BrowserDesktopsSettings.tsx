import type { ReactNode } from 'react';
import {
  browserLabelForHost,
  type ComputersOverview,
  getHostInfo,
  mergeHostInfo,
} from '../../engine/computersOverview';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { BrowserRows } from './BrowserRows';
import {
  type Badge,
  browserStateBadge,
  desktopsBadge,
  localVmBadge,
  localVmHint,
} from './browserSettingsTexts';
import { useBrowserSettings } from './useBrowserSettings';
import '../../settings/layout/settings.css';
import './BrowserDesktopsSettings.css';

interface CardProps {
  eyebrow: string;
  title: string;
  badge?: Badge | null;
  end?: ReactNode;
  dataAttributes: Record<`data-${string}`, string>;
  titleDataAttributes?: Record<`data-${string}`, string>;
  children: ReactNode;
}

function Card({
  eyebrow,
  title,
  badge,
  end,
  dataAttributes,
  titleDataAttributes,
  children,
}: CardProps) {
  return (
    <section className="settings-card" {...dataAttributes}>
      <header className="settings-card__head">
        <span className="eyebrow">{eyebrow}</span>
        <h3 {...titleDataAttributes}>{title}</h3>
        {badge && <Pill tone={badge.tone}>{badge.text}</Pill>}
        {end}
      </header>
      {children}
    </section>
  );
}

/** Settings of the browser and the desktops that bots use. */
export function BrowserDesktopsSettings({ onSetUpCloud }: { onSetUpCloud?: () => void }) {
  const { t } = useI18n();
  const store = useBrowserSettings();
  const { settings, hasFailed, overview, load } = store;
  const frame = useFocusAfterBusy(store.saveState?.phase === 'saving');
  const currentHost = { host579d: getHostInfo() };
  const host = browserLabelForHost(mergeHostInfo(currentHost, overview?.host ?? {}).host579d);
  const hostKind = host.cloud === null ? 'unknown' : host.cloud ? 'cloud' : 'local';
  return (
    <div ref={frame} tabIndex={-1} className="ds580" data-desktops-browser580="">
      <Card
        eyebrow={t('Браузер')}
        title={host.label}
        badge={settings && browserStateBadge(settings.state)}
        end={<RefreshButton isIconOnly onRefresh={load} />}
        dataAttributes={{ 'data-ds580-browser': '' }}
        titleDataAttributes={{ 'data-ds580-host': hostKind }}
      >
        {hasFailed && <p role="alert">{t('Не удалось загрузить статус')}</p>}
        {settings && <BrowserRows host={host} settings={settings} store={store} />}
      </Card>
      <Desktops overview={overview} onSetUpCloud={onSetUpCloud} />
    </div>
  );
}

interface DesktopsProps {
  overview: ComputersOverview | null;
  /** Without this callback the setup button is hidden. */
  onSetUpCloud?: () => void;
}

function Desktops({ overview, onSetUpCloud }: DesktopsProps) {
  const { t } = useI18n();
  const localVm = overview?.localVm;
  const hint = localVmHint(localVm?.problem);
  const local = localVmBadge(localVm?.state);
  return (
    <Card
      eyebrow={t('Рабочие столы')}
      title={t('Облачные рабочие столы')}
      badge={overview && desktopsBadge(overview)}
      dataAttributes={{ 'data-ds580-desktops': '' }}
    >
      <SettingsGroup>
        <SettingsRow
          label={t('Облачные рабочие столы')}
          sub={t('Tolva Cloud или ваш сервер — бот работает там, пока ваш Mac выключен.')}
          trailing={
            onSetUpCloud && (
              <Button size="sm" onClick={onSetUpCloud}>
                {t('Настроить')}
              </Button>
            )
          }
        />
        <SettingsRow
          label={t('Приватные рабочие столы')}
          sub={
            <>
              {t('Изолированный рабочий стол в контейнере на этом компьютере.')}
              {hint && <span>{hint}</span>}
            </>
          }
          dataAttributes={{ 'data-ds580-localvm': localVm?.state ?? 'unknown' }}
          trailing={<Pill tone={local.tone}>{local.text}</Pill>}
        />
      </SettingsGroup>
    </Card>
  );
}
