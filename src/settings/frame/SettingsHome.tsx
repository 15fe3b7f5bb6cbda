import { Archive, KeyRound, type LucideIcon, X } from 'lucide-react';
import { type ComponentType, lazy, Suspense, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { Skeleton } from '../../shell/kit/Skeleton';
import { ToolButton } from '../../shell/kit/ToolButton';
import { useStore } from '../../shell/kit/useStore';
import { type SettingsPageProps, settingsPages } from '../../shell/screens/settingsPages';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { GeneralSettings } from '../appearance/GeneralSettings';
import './settingsHome.css';

/** The pages behind the first one, in their order. */
const rows: { tab: string; label: string; sub: string; Icon: LucideIcon }[] = [
  {
    tab: 'vault',
    label: 'Хранилище',
    sub: 'Входы, ключи и карты, которыми может пользоваться бот',
    Icon: KeyRound,
  },
  {
    tab: 'import',
    label: 'Резервная копия',
    sub: 'Всё пространство в одном защищённом файле',
    Icon: Archive,
  },
];

const loaded = new Map<string, ComponentType<SettingsPageProps>>();

function pageOf(tab: string): ComponentType<SettingsPageProps> | undefined {
  const load = settingsPages[tab];
  if (load && !loaded.has(tab))
    loaded.set(
      tab,
      lazy(async () => ({ default: await load() })),
    );
  return loaded.get(tab);
}

/** The settings: what is changed often at once, the rest one press away. */
export function SettingsHome({ onClose }: { onClose?: () => void }) {
  const { t } = useI18n();
  const asked = useStore(useWorkspace().navigation, (state) => state.settingsTab);
  const [tab, setTab] = useState(asked);
  const [lastAsked, setLastAsked] = useState(asked);
  if (asked !== lastAsked) {
    setLastAsked(asked);
    setTab(asked);
  }
  const row = rows.find((one) => one.tab === tab);
  const Page = row && pageOf(row.tab);
  if (row && Page) {
    return (
      <div className="settings-home" data-settings-r18-detail={row.tab}>
        <SheetTopBar
          title={t(row.label)}
          onBack={() => setTab('general')}
          right={
            onClose && (
              <ToolButton className="r18-round" icon={X} label={t('Закрыть')} onClick={onClose} />
            )
          }
        />
        <Suspense fallback={<Skeleton label={t(row.label)} lines={4} />}>
          <Page advanced={false} />
        </Suspense>
      </div>
    );
  }
  return (
    <div className="settings-home" data-settings-r18="">
      {onClose && <SheetTopBar title={t('Настройки')} onClose={onClose} />}
      <GeneralSettings />
      <SettingsGroup title={t('Данные и доступ')}>
        {rows.map(({ tab: id, label, sub, Icon }) => (
          <SettingsRow
            key={id}
            testId={id}
            icon={<Icon />}
            label={t(label)}
            sub={t(sub)}
            onClick={() => setTab(id)}
          />
        ))}
      </SettingsGroup>
    </div>
  );
}

export { SettingsHome as SettingsShell };
