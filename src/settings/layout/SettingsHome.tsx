/*
 * Shows either a searchable home list or one detail page. The `detail` state describes the open
 * page, and null means the home list. A request through the navigation store looks a detail up by
 * id, while a tapped row builds one from its own target. The detail page then renders a tab, a
 * panel or the list of all tabs, which can open a further tab and links back to itself through
 * `from`. The search text and the advanced switch are kept at the top, so they outlive the pages
 * that use them.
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
import { settingsTabTitle } from './settingsTabs';
import './settings.css';
import './SettingsHome.css';

/**
 * `kind` selects what is rendered and, joined with `id`, names the entry for the focus handling,
 * as in `tab plan`. The kind keeps a tab and a panel with equal ids apart.
 */
type Detail = {
  title: string /** `title` is the heading of the page. `from` is the page that Back returns to; without it, Back returns to the home page. */;
  from?: Detail;
} & ({ kind: 'tab'; id: string } | { kind: 'panel'; id: HomePanelId } | { kind: 'all'; id: 'all' });

/**
 * Panels are checked first, so a panel wins over a tab with the same id. An id without a title
 * gives null, which means the home page. So does `general`, although that tab can still be opened
 * from the list of all settings.
 */
function getTabDetail(id: string): Detail | null {
  const panel = PANELS.find((one) => one.id === id);
  if (panel) return { kind: 'panel', id: panel.id, title: panel.row.label };
  const title = settingsTabTitle(id);
  return title && id !== 'general' ? { kind: 'tab', id, title } : null;
}

/** Actions that leave the settings. Rows without an available action are hidden. */
function useHomeActions(onClose: (() => void) | undefined) {
  const { callbacks } = useWorkspace();
  // Closes the settings first and opens the target second. Either callback may be missing and is
  // then skipped.
  const closeAndOpen = (open: (() => void) | undefined) => () => {
    onClose?.();
    open?.();
  };
  return {
    openPlace: ({ open }: Place) => closeAndOpen(() => open(callbacks)),
    apps: callbacks.onOpenApps,
    updates: callbacks.onOpenUpdates,
    memory: closeAndOpen(callbacks.onOpenMemory),
  };
}

/**
 * Turns a zone such as `America/New_York` into `America/New York`. It is called while rendering,
 * so an error that escaped from here would take the whole page down.
 */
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
  // Keyed by row key. The entries are functions, so a value is worked out only for a row that is
  // really shown. Rows without an entry get undefined and show no value.
  const values: Record<string, () => string | undefined> = {
    tz: deviceTimeZone,
    archive676: () => String(archived),
    language: () => (language === 'ru' ? 'Русский' : 'English'),
    // Undefined covers both no update and a status that has not arrived yet.
    updates: () => (hasUpdate ? t('Есть обновление') : undefined),
    ai: () => String(providers),
  };
  return ({ key }) => values[key]?.();
}

/**
 * Keeps no state of its own: the mode comes from the navigation store and a change goes out
 * through the workspace callback, so the control moves only when the store does.
 */
function ViewChoice() {
  const { t } = useI18n();
  const { navigation, callbacks } = useWorkspace();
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

interface PageProps {
  onClose: (() => void) | undefined;
  onDetail: (detail: Detail) => void;
}

interface HomePageProps extends PageProps {
  query: string;
  onQuery: (query: string) => void;
}

function HomePage({ query, onQuery, onClose, onDetail }: HomePageProps) {
  const { t } = useI18n();
  const isPhone = useMobileV4();
  const actions = useHomeActions(onClose);
  const valueFor = useRowValue();

  // Gives the page that a row opens, or null for a row that has no target, names an action or
  // leads to a place. The row's label becomes the title, so a page opened from the Language row is
  // headed "Language" whatever its tab is called. `from` is left out, so Back leads home.
  const getDetail = ({ label: title, to }: HomeRow): Detail | null => {
    if (to === 'all') return { kind: 'all', id: 'all', title };
    if (typeof to !== 'object' || 'place' in to) return null;
    // The line above has ruled out strings and undefined, for which `in` would throw.
    return 'tab' in to
      ? { kind: 'tab', id: to.tab, title }
      : { kind: 'panel', id: to.panel, title };
  };
  // Tries a detail page first, then a place, then a named action. Undefined means that nothing can
  // be opened, and `isOffered` relies on that to hide the row.
  const getRowAction = (row: HomeRow): (() => void) | undefined => {
    const { to } = row;
    const detail = getDetail(row);
    if (detail) return () => onDetail(detail);
    if (typeof to === 'object' && 'place' in to) return actions.openPlace(to.place);
    return typeof to === 'string' && to !== 'all' ? actions[to] : undefined;
  };
  // A query of nothing but spaces doesn't count as a search.
  const isSearching = query.trim() !== '';
  const groups = findHomeRows({
    query,
    translate: t,
    // Phone rows are hidden elsewhere until the user searches: with an empty query a wide screen
    // leaves them out, with any text they can be found. A row with a target also needs a working
    // action, while a row without one has nothing to lack.
    isOffered: (row) =>
      (isPhone || isSearching || !row.isForPhones) && (!row.to || getRowAction(row) !== undefined),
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
              dataAttributes={{ 'data-entry': getEntryId(getDetail(row)) }}
              icon={
                <IconTile color={`var(--tile-${row.color})`}>
                  <row.Icon />
                </IconTile>
              }
              label={t(row.label)}
              sub={row.sub && t(row.sub)}
              value={valueFor(row)}
              onClick={getRowAction(row)}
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

/** Identifies the row that opened a page, so that the focus can return to it. */
const getEntryId = (detail: Pick<Detail, 'kind' | 'id'> | null) =>
  detail ? `${detail.kind} ${detail.id}` : '';

/**
 * Lists the entries from the outermost page inwards. General opened from the list of all settings
 * gives `all all`, `tab general`.
 */
const getEntryPath = (detail: Detail): string[] => [
  ...(detail.from ? getEntryPath(detail.from) : []),
  getEntryId(detail),
];

/** The settings home page: a searchable list that opens every tab and panel. */
export function SettingsHome({ onClose }: { onClose?: () => void }) {
  const { navigation } = useWorkspace();
  const tab = useStore(navigation, (state) => state.settingsTab);
  const paneKey = useStore(navigation, (state) => state.settingsPaneKey);
  const [isAdvanced, setAdvanced] = useState(false);
  // Read once on mounting, so a request made before the settings appeared opens its page directly.
  const [detail, setDetail] = useState(() => getTabDetail(tab));
  // Kept while a detail page is open, so that the search results are still there afterwards. A
  // new request to open the settings clears it.
  const [query, setQuery] = useState('');
  const [lastPaneKey, setLastPaneKey] = useState(paneKey);
  // Only the pane key counts: a change of tab that leaves the key as it was doesn't move the open
  // page. Updating the state while rendering avoids painting the previous page first.
  if (paneKey !== lastPaneKey) {
    setLastPaneKey(paneKey);
    setDetail(getTabDetail(tab));
    setQuery('');
  }
  // Goes up one level. From General this leads to the list of all settings, and from there, with
  // no `from`, to the home page.
  const goBack = () => setDetail(detail?.from ?? null);
  // The hook is called on every render, as hooks must be, but gets null on the home page, where
  // there is no level to go up.
  useBack(detail && goBack);
  const pages = detail ? getEntryPath(detail) : [];
  const containerRef = useRef<HTMLDivElement>(null);
  // The last argument is the entry id of the list of all settings, so it has to change together
  // with the `all` kind or id.
  usePageFocus(containerRef, pages, '[data-r18-settings-back]', 'all all');
  // Scrolls a newly opened page to its top.
  useLayoutEffect(() => {
    // Returning to the list of all settings changes `detail` too and scrolls as well; returning
    // home doesn't. The method is called optionally because some DOM implementations, such as
    // jsdom, lack it.
    if (detail) containerRef.current?.scrollIntoView?.({ block: 'start' });
  }, [detail]);
  // Keyed by id, so moving to a page with another id remounts `DetailPage` and drops its Back
  // override. Otherwise the title and handler of one page could carry over to the next.
  return (
    <div ref={containerRef}>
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
  // Set while a page shows its own detail view, which then controls the title and the Back
  // button.
  const [backOverride, setBackOverride] = useState<BackOverride | null>(null);
  // Null while no page has set an override; the handler of `SettingsHome` is registered
  // separately.
  useBack(backOverride?.onBack ?? null);
  const title = t(detail.title);
  // The Back button names the place it leads to. Inside a page's own detail view that is the page
  // itself, otherwise the `from` page or the settings home. The advanced switch reaches a tab only
  // if it was opened from the list of all settings, where the switch is shown; a tab opened from
  // the home page ignores it.
  return (
    <div className="settings-home" data-settings-r18-detail={detail.id}>
      <SheetTopBar
        title={backOverride?.title ?? title}
        left={
          <button
            type="button"
            className="settings-home__back"
            data-r18-settings-back=""
            onClick={backOverride?.onBack ?? onBack}
          >
            <ArrowLeft aria-hidden="true" />
            {backOverride ? title : t(detail.from?.title ?? 'Настройки')}
          </button>
        }
        right={onClose && <CloseButton onClose={onClose} />}
      />
      {detail.kind === 'tab' && (
        <div className="settings-wave settings-r18-detail" data-settings-r18-body={detail.id}>
          <SettingsBackContext value={setBackOverride}>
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
