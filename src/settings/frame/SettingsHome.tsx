/*
 * Switches between a searchable home page and one detail page at a time. Local state holds the
 * open detail, and a detail can point to the one it was opened from, which forms the way back. A
 * row on the home page either sets a detail, leaves the settings for another place or calls a
 * callback of the workspace. A new request in the navigation store replaces the detail and clears
 * the search.
 */
import { ArrowLeft, X } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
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
import { usePageFocus } from '../../shell/kit/usePageFocus';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { findTab } from '../pages';
import type { Place } from '../places';
import { type BackOverride, SettingsBackContext } from './backOverride';
import { HomePanel } from './HomePanel';
import { HomeProfile } from './HomeProfile';
import { findHomeRows, type HomePanelId, type HomeRow, PANELS } from './homeRows';
import { SectionList } from './SectionList';
import { SettingsBody } from './SettingsBody';
import { settingsTabTitle } from './tabs';
import './settings.css';
import './SettingsHome.css';

/**
 * The kind decides what the id means: a settings tab, a home panel or the list of all sections. A
 * section opened from that list has the list as its from, so Back returns there first and to the
 * home page after that.
 */
type Detail = {
  title: string /** Where Back leads, unless to the first page. */;
  from?: Detail;
} & ({ kind: 'tab'; id: string } | { kind: 'panel'; id: HomePanelId } | { kind: 'all'; id: 'all' });

/**
 * Panels are looked up first, so an id that names both a panel and a tab opens the panel. The id
 * general, or one without a title, gives null, which stands for the home page.
 */
function detailOfTab(id: string): Detail | null {
  const panel = PANELS.find((one) => one.id === id);
  if (panel) return { kind: 'panel', id: panel.id, title: panel.row.label };
  const title = settingsTabTitle(id);
  return title && id !== 'general' ? { kind: 'tab', id, title } : null;
}

/** The ways out of the settings; a row whose way leads nowhere is left out. */
function useHomeWays(onClose: (() => void) | undefined) {
  const { callbacks } = useWorkspace();
  // Closes the settings before opening the target. Either function may be absent and is then
  // skipped.
  const leaveFor = (open: (() => void) | undefined) => () => {
    onClose?.();
    open?.();
  };
  // Apps and updates are passed on unwrapped: they do not close the settings, and they stay
  // undefined without a callback, which makes HomePage drop their rows.
  return {
    leaveForPlace: ({ open }: Place) => leaveFor(() => open(callbacks)),
    apps: callbacks.onOpenApps,
    updates: callbacks.onOpenUpdates,
    memory: leaveFor(callbacks.onOpenMemory),
  };
}

function deviceTimeZone(): string {
  try {
    // Turns "America/New_York" into "America/New York".
    return Intl.DateTimeFormat().resolvedOptions().timeZone.replaceAll('_', ' ');
  } catch {
    // A failing lookup or a missing time zone gives an empty value instead of breaking the page.
    return '';
  }
}

function useRowValue(): (row: HomeRow) => string | undefined {
  const { t, language } = useI18n();
  const { engine, reports } = useWorkspace();
  const providers = useStore(engine, (state) => state.instances.length);
  const archived = useStore(engine, (state) => state.archivedBots.length);
  const hasUpdate = useStore(reports, (state) => state.updates?.status?.updateAvailable);
  // The keys must match the keys of the home rows. The entries are functions, so a value is worked
  // out only for a row that asks for it; a row without an entry shows none.
  const values: Record<string, () => string | undefined> = {
    tz: deviceTimeZone,
    archive676: () => String(archived),
    language: () => (language === 'ru' ? 'Русский' : 'English'),
    // While no update status is known, the row stays without a value.
    updates: () => (hasUpdate ? t('Есть обновление') : undefined),
    ai: () => String(providers),
  };
  return ({ key }) => values[key]?.();
}

function ViewChoice() {
  const { t } = useI18n();
  const { navigation, callbacks } = useWorkspace();
  // The choice is not kept here: it is read from the store, and a change goes out through the
  // workspace callback.
  const mode = useStore(navigation, (state) => state.navigationMode);
  return (
    <Segmented
      label={t('mv4.view')}
      dataAttributes={{ 'data-mv4-view': '' }}
      value={mode}
      onChange={callbacks.onModeChange}
      options={[
        { value: 'simple', label: t('mv4.view_simple') },
        { value: 'advanced', label: t('mv4.view_advanced') },
      ]}
    />
  );
}

/**
 * Without onClose the pages show no close button.
 */
interface PageProps {
  onClose: (() => void) | undefined;
  onDetail: (detail: Detail) => void;
}

/**
 * The query belongs to SettingsHome, because this page is unmounted while a detail is open and
 * would lose it.
 */
interface HomePageProps extends PageProps {
  query: string;
  onQuery: (query: string) => void;
}

function HomePage({ query, onQuery, onClose, onDetail }: HomePageProps) {
  const { t } = useI18n();
  const isPhone = useMobileV4();
  const ways = useHomeWays(onClose);
  const valueFor = useRowValue();

  // Describes rows that open inside the settings. A row that leads to a place, names a callback or
  // has no target gives null.
  const detailOf = ({ label: title, to }: HomeRow): Detail | null => {
    if (to === 'all') return { kind: 'all', id: 'all', title };
    if (typeof to !== 'object' || 'place' in to) return null;
    return 'tab' in to
      ? { kind: 'tab', id: to.tab, title }
      : { kind: 'panel', id: to.panel, title };
  };
  // Tries an inner page first, then a place, then a named way. Undefined means that pressing the
  // row does nothing.
  const wayOf = (row: HomeRow): (() => void) | undefined => {
    const { to } = row;
    const detail = detailOf(row);
    if (detail) return () => onDetail(detail);
    if (typeof to === 'object' && 'place' in to) return ways.leaveForPlace(to.place);
    // The value 'all' has already been handled as a detail; excluding it again narrows the type to
    // the keys of ways.
    return typeof to === 'string' && to !== 'all' ? ways[to] : undefined;
  };
  // A query made only of spaces does not count as a search.
  const isSearching = query.trim() !== '';
  const groups = findHomeRows({
    query,
    translate: t,
    // A search on a large screen also finds the rows meant for phones. A row without a target is
    // kept, but one whose target has no way is dropped.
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
      <SearchField label={t('Найти настройку')} value={query} onChange={onQuery} />
      {groups.map(({ id, title, rows }) => (
        <SettingsGroup key={id} testId={id} title={title && t(title)}>
          {rows.map((row) => (
            <SettingsRow
              key={row.key}
              testId={row.testId}
              dataAttributes={{ 'data-entry': entryOf(detailOf(row)) }}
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

/** The name by which the keyboard finds the way back to what has opened a page. */
const entryOf = (detail: Pick<Detail, 'kind' | 'id'> | null) =>
  detail ? `${detail.kind} ${detail.id}` : '';

/**
 * Lists the entry names from the outermost page inwards: a tab account opened from the list of all
 * sections gives "all all", then "tab account".
 */
const pathOf = (detail: Detail): string[] => [
  ...(detail.from ? pathOf(detail.from) : []),
  entryOf(detail),
];

/** The settings: a short page that finds everything by name, and each thing one press away. */
export function SettingsHome({ onClose }: { onClose?: () => void }) {
  const { navigation } = useWorkspace();
  const tab = useStore(navigation, (state) => state.settingsTab);
  const asked = useStore(navigation, (state) => state.settingsPaneKey);
  // Kept here because DetailPage is mounted anew for each detail id. The choice made in the
  // section list thus reaches the page opened from it.
  const [isAdvanced, setAdvanced] = useState(false);
  const [detail, setDetail] = useState(() => detailOfTab(tab));
  // Whoever comes back finds what was found before, unless another way has led here since.
  const [query, setQuery] = useState('');
  const [lastAsked, setLastAsked] = useState(asked);
  // Compares the request key, not the tab, so a new request for the tab already in the store still
  // takes effect. The key is stored first, since otherwise each render would reset the page again.
  if (asked !== lastAsked) {
    setLastAsked(asked);
    setDetail(detailOfTab(tab));
    setQuery('');
  }
  // Goes back one level, and to the home page when the detail has no origin.
  const goBack = () => setDetail(detail?.from ?? null);
  // On the home page this passes null, so no handler of this component is given.
  useBack(detail && goBack);
  const pages = detail ? pathOf(detail) : [];
  const place = useRef<HTMLDivElement>(null);
  // The last argument is the name entryOf builds for the list of all sections, so it must change
  // along with that format.
  usePageFocus(place, pages, '[data-r18-settings-back]', 'all all');
  // What opens begins at its top, however far down its row stands.
  useLayoutEffect(() => {
    // Runs before the browser paints, so the page is not seen at the old position first. The
    // method is called only if present, because some DOM implementations, such as jsdom, lack it.
    if (detail) place.current?.scrollIntoView?.({ block: 'start' });
  }, [detail]);
  // The key on the detail id gives each page a fresh DetailPage, so a head taken over by one page
  // is not carried to the next.
  return (
    <div ref={place}>
      {detail ? (
        <DetailPage
          key={detail.id}
          detail={detail}
          isAdvanced={isAdvanced}
          onAdvanced={setAdvanced}
          onClose={onClose}
          onBack={goBack}
          onDetail={setDetail}
        />
      ) : (
        <HomePage query={query} onQuery={setQuery} onClose={onClose} onDetail={setDetail} />
      )}
    </div>
  );
}

interface DetailPageProps extends PageProps {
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
  // Null while no page inside has taken over the head.
  useBack(inner?.onBack ?? null);
  const title = t(detail.title);
  // With an inner page open, the head shows its title and the back button carries the title of the
  // page around it. Otherwise the button names the origin, or the settings if there is none. Only
  // a tab with an origin receives the advanced choice; a tab opened directly gets false.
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
