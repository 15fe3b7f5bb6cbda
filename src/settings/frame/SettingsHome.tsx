import { ArrowLeft, X } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useMobileV4 } from '../../shell/device/useMobileV4';
import { IconTile } from '../../shell/kit/IconTile';
import { SearchField } from '../../shell/kit/SearchField';
import { Segmented } from '../../shell/kit/Segmented';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { ToolButton } from '../../shell/kit/ToolButton';
import { useBack } from '../../shell/kit/useBack';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { findTab } from '../pages';
import { type BackOverride, SettingsBackContext } from './backOverride';
import { HomePanel } from './HomePanel';
import { HomeProfile } from './HomeProfile';
import { findHomeRows, type HomePanelId, type HomeRow } from './homeRows';
import { SectionList } from './SectionList';
import { SettingsBody } from './SettingsBody';
import { settingsTabTitle } from './tabs';
import './settings.css';
import './SettingsHome.css';

type Detail = {
  title: string /** Where Back leads, unless to the first page. */;
  from?: Detail;
} & ({ kind: 'tab'; id: string } | { kind: 'panel'; id: HomePanelId } | { kind: 'all'; id: 'all' });

function detailOfTab(id: string): Detail | null {
  if (id === 'archive676') return { kind: 'panel', id, title: 'Боты в архиве' };
  if (id === 'passkeys') return { kind: 'panel', id, title: 'Passkey и 2FA' };
  const title = settingsTabTitle(id);
  return title && id !== 'general' ? { kind: 'tab', id, title } : null;
}

/** The ways out of the settings; a row whose way leads nowhere is left out. */
function useHomeWays(onClose: (() => void) | undefined) {
  const { ways } = useWorkspace();
  const leaveFor = (open: (() => void) | undefined) => () => {
    onClose?.();
    open?.();
  };
  return {
    leaveFor,
    apps: ways.onOpenApps,
    updates: ways.onOpenUpdates,
    memory: leaveFor(ways.onOpenMemory),
  };
}

function deviceTimeZone(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone.replaceAll('_', ' ');
  } catch {
    return '';
  }
}

function useRowValue(): (row: HomeRow) => string | undefined {
  const { t, language } = useI18n();
  const { engine, reports } = useWorkspace();
  const providers = useStore(engine, (state) => state.instances.length);
  const archived = useStore(engine, (state) => state.archivedBots.length);
  const hasUpdate = useStore(reports, (state) => state.updates?.status?.updateAvailable);
  const values: Record<string, () => string | undefined> = {
    tz: deviceTimeZone,
    archive676: () => String(archived),
    language: () => (language === 'ru' ? 'Русский' : 'English'),
    updates: () => (hasUpdate ? t('Есть обновление') : undefined),
    ai: () => String(providers),
  };
  return ({ key }) => values[key]?.();
}

function ViewChoice() {
  const { t } = useI18n();
  const { navigation, ways } = useWorkspace();
  const mode = useStore(navigation, (state) => state.navigationMode);
  return (
    <Segmented
      label={t('mv4.view')}
      marks={{ 'data-mv4-view': '' }}
      value={mode}
      onChange={ways.onModeChange}
      options={[
        { value: 'simple', label: t('mv4.view_simple') },
        { value: 'advanced', label: t('mv4.view_advanced') },
      ]}
    />
  );
}

interface HomePageProps {
  onClose: (() => void) | undefined;
  onDetail: (detail: Detail) => void;
}

function HomePage({ onClose, onDetail }: HomePageProps) {
  const { t } = useI18n();
  const isPhone = useMobileV4();
  const ways = useHomeWays(onClose);
  const valueFor = useRowValue();
  const [query, setQuery] = useState('');

  const wayOf = ({ label, to }: HomeRow): (() => void) | undefined => {
    if (!to) return undefined;
    if (to === 'all') return () => onDetail({ kind: 'all', id: 'all', title: label });
    if (typeof to === 'string') return ways[to];
    if ('place' in to) return ways.leaveFor(to.place.open);
    if ('tab' in to) {
      return () => onDetail({ kind: 'tab', id: to.tab, title: label });
    }
    return () => onDetail({ kind: 'panel', id: to.panel, title: label });
  };
  const isSearching = query.trim() !== '';
  const groups = findHomeRows({
    query,
    translate: t,
    isOffered: (row) =>
      (isPhone || isSearching || !row.isForPhones) && (!row.to || wayOf(row) !== undefined),
  });
  return (
    <div className="settings-home" data-settings-r18="">
      <SheetTopBar
        title={t('Настройки')}
        left={<span />}
        right={onClose && <CloseButton onClose={onClose} />}
      />
      <HomeProfile
        onOpen={() => onDetail({ kind: 'tab', id: 'account', title: 'Аккаунт' })}
        onManagePlan={() => onDetail({ kind: 'tab', id: 'plan', title: 'Тариф и облако' })}
      />
      <SearchField label={t('Найти настройку')} value={query} onChange={setQuery} />
      {groups.map(({ id, title, rows }) => (
        <SettingsGroup key={id} testId={id} title={title && t(title)}>
          {rows.map((row) => (
            <SettingsRow
              key={row.key}
              testId={row.testId}
              icon={
                <IconTile color={`var(--tile-${row.color})`}>
                  <row.Icon />
                </IconTile>
              }
              label={t(row.label)}
              sub={row.sub && t(row.sub)}
              value={valueFor(row)}
              onClick={wayOf(row)}
              trailing={row.key === 'viewV4' && <ViewChoice />}
            />
          ))}
        </SettingsGroup>
      ))}
      {groups.length === 0 && (
        <p className="settings-sections__none">{t('Раздел не найден. Измените запрос.')}</p>
      )}
    </div>
  );
}

function CloseButton({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  return (
    <ToolButton
      className="r18-round"
      data-r18-close=""
      icon={X}
      label={t('Закрыть')}
      onClick={onClose}
    />
  );
}

/** The keyboard goes with the page: into what was opened, and back to where it was opened. */
function usePageFocus(detail: Detail | null) {
  const place = useRef<HTMLDivElement>(null);
  const opener = useRef<string | null>(null);
  const [first] = useState(detail);
  // What opens begins at its top, however far down its row stands.
  useLayoutEffect(() => {
    if (detail) place.current?.scrollIntoView?.({ block: 'start' });
  }, [detail]);
  useEffect(() => {
    if (detail === first && !opener.current) return;
    const next = detail ? '[data-r18-settings-back]' : opener.current;
    if (next) place.current?.querySelector<HTMLElement>(next)?.focus();
  }, [detail, first]);
  const remember = () => {
    const row = document.activeElement?.closest<HTMLElement>('[data-r18-row]');
    opener.current = row ? `[data-r18-row="${row.dataset.r18Row}"]` : '[data-r18-profile-open]';
  };
  return { place, remember };
}

/** The settings: a short page that finds everything by name, and each thing one press away. */
export function SettingsHome({ onClose }: { onClose?: () => void }) {
  const { navigation, ways } = useWorkspace();
  const tab = useStore(navigation, (state) => state.settingsTab);
  const asked = useStore(navigation, (state) => state.settingsPaneKey);
  const isAdvanced = useStore(navigation, (state) => state.navigationMode === 'advanced');
  const [detail, setDetail] = useState(() => detailOfTab(tab));
  const [lastAsked, setLastAsked] = useState(asked);
  if (asked !== lastAsked) {
    setLastAsked(asked);
    setDetail(detailOfTab(tab));
  }
  const goBack = () => setDetail(detail?.from ?? null);
  useBack(detail && goBack);
  const { place, remember } = usePageFocus(detail);
  const open = (next: Detail) => {
    if (!detail) remember();
    setDetail(next);
  };
  return (
    <div ref={place}>
      {detail ? (
        <DetailPage
          key={detail.id}
          detail={detail}
          isAdvanced={isAdvanced}
          onAdvanced={(isOn) => ways.onModeChange(isOn ? 'advanced' : 'simple')}
          onClose={onClose}
          onBack={goBack}
          onDetail={open}
        />
      ) : (
        <HomePage onClose={onClose} onDetail={open} />
      )}
    </div>
  );
}

interface DetailPageProps extends HomePageProps {
  detail: Detail;
  isAdvanced: boolean;
  onAdvanced: (isAdvanced: boolean) => void;
  onBack: () => void;
}

function DetailPage(props: DetailPageProps) {
  const { detail, isAdvanced, onAdvanced, onClose, onBack, onDetail } = props;
  const { t } = useI18n();
  // A page that shows one of its own details has the head meanwhile.
  const [inner, setInner] = useState<BackOverride | null>(null);
  useBack(inner?.onBack ?? null);
  const title = t(detail.title);
  return (
    <div className="settings-home" data-settings-r18-detail={detail.id}>
      <SheetTopBar
        title={inner?.title ?? title}
        left={
          <button
            type="button"
            className="settings-home__back"
            data-r18-settings-back=""
            onClick={inner?.onBack ?? onBack}
          >
            <ArrowLeft aria-hidden="true" />
            {inner ? title : t(detail.from?.title ?? 'Настройки')}
          </button>
        }
        right={onClose && <CloseButton onClose={onClose} />}
      />
      {detail.kind === 'tab' && (
        <div className="settings-wave settings-r18-detail" data-settings-r18-body={detail.id}>
          <SettingsBackContext value={setInner}>
            <SettingsBody tab={detail.id} advanced={Boolean(detail.from) && isAdvanced} />
          </SettingsBackContext>
        </div>
      )}
      {detail.kind === 'panel' && <HomePanel panel={detail.id} title={title} />}
      {detail.kind === 'all' && (
        <SectionList
          tab={null}
          isAdvanced={isAdvanced}
          onAdvanced={onAdvanced}
          onTab={(id) =>
            onDetail({ kind: 'tab', id, title: findTab(id)?.label ?? '', from: detail })
          }
        />
      )}
    </div>
  );
}
