/*
 * Shows the connector catalogue as collapsible groups with a search field, and can jump to one
 * service that was requested before the page opened. The typed text becomes a deferred query,
 * `findConnectors` turns the query into groups, and each group draws its own cards. One storefront
 * object, created on the first render, is shared by the cards and supplies the status line. A
 * requested service influences the page twice: its group starts open, and after a short delay its
 * card is scrolled into view and focused.
 */
import { Blocks, X } from 'lucide-react';
import { useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { findScrollParent } from '../../shell/kit/findScrollParent';
import { IconButton } from '../../shell/kit/IconButton';
import { PageTitle } from '../../shell/kit/PageTitle';
import { Pill } from '../../shell/kit/Pill';
import { SearchField } from '../../shell/kit/SearchField';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { connectorCatalog } from '../catalog/catalog';
import { CONNECTOR_GROUPS, effectiveConnectorGroup } from '../catalog/groups';
import { translateConnectorText } from '../catalog/texts';
import { useAggregatorCatalog } from '../catalog/useAggregators';
import { takeCatalogFocus } from '../setup/catalogFocus';
import { findConnectorSpec } from '../setup/findConnector';
import { ConnectorGroupSection } from './ConnectorGroupSection';
import { createStorefront } from './createStorefront';
import { findConnectors } from './findConnectors';
import './storefront.css';

/**
 * The window that contains the catalogue needs this time to open before a card can be scrolled
 * into view.
 */
const FOCUS_DELAY_MS = 60;

/**
 * Passed to `useState` as an initializer, so later renders keep the first answer and do not ask
 * again. The result is undefined when no service was requested.
 */
function consumeFocusedSpec() {
  const id = takeCatalogFocus();
  return id === null ? undefined : findConnectorSpec(id);
}

/** The searchable catalogue of connectors. */
export function ConnectorStorefront() {
  const { language, t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  // The initializer keeps one storefront for the life of the page. Creating it directly in the
  // render would give the cards a new object each time.
  const [storefront] = useState(() => createStorefront({ engine, settingsStore }));
  const statusLine = useStore(storefront, (state) => state.statusLine);
  const catalogVersion = useAggregatorCatalog();
  const section = useRef<HTMLElement>(null);
  const [focused] = useState(consumeFocusedSpec);
  // The group of the requested service must start open even if it is collapsed by default. A
  // collapsed group renders no cards, so the effect below would find nothing to scroll to.
  const [openGroups, setOpenGroups] = useState<ReadonlySet<string>>(() => {
    const open = CONNECTOR_GROUPS.filter(({ defaultOpen }) => defaultOpen).map(({ id }) => id);
    return new Set(focused ? [...open, effectiveConnectorGroup(focused)] : open);
  });
  const [search, setSearch] = useState('');
  // Keeps typing responsive while about fifty cards render.
  const query = useDeferredValue(search);
  // Uses the deferred query and not `search`, so that the headings and open groups agree with the
  // matches being shown. Spaces alone do not count as a search.
  const isSearch = query.trim() !== '';
  // biome-ignore lint/correctness/useExhaustiveDependencies: `catalogVersion` changes when `connectorCatalog` was changed in place
  const groups = useMemo(() => findConnectors(connectorCatalog, query), [query, catalogVersion]);
  // A search hides groups without matches. If that leaves no group, the “nothing found” text
  // appears.
  const visibleGroups = isSearch ? groups.filter(({ matches }) => matches.length > 0) : groups;
  const count = connectorCatalog.length;

  // What `open` returns is passed on to React, which accepts only a cleanup function or undefined
  // here.
  useEffect(() => storefront.open(), [storefront]);

  useEffect(() => {
    if (!focused) return;
    const timer = setTimeout(() => {
      const card = section.current?.querySelector<HTMLElement>(
        `[data-connector-id="${focused.id}"]`,
      );
      // The card may be absent, for example when a search typed during the delay has filtered it
      // out.
      if (!card) return;
      // Falls back to the window height when no scrolling parent is found. In an area 700 pixels
      // high, a card of 900 is aligned at its top so that its beginning is visible, and a card of
      // 300 is centred.
      const visibleHeight = findScrollParent(card)?.clientHeight ?? innerHeight;
      // Without animation: the cards on the way get their real heights only when they come into
      // view, so a smooth scroll would end too early.
      card.scrollIntoView({ block: card.offsetHeight > visibleHeight ? 'start' : 'center' });
      // The position is already set, so focusing must not scroll again.
      card.focus({ preventScroll: true });
    }, FOCUS_DELAY_MS);
    // Cancels the jump if the page closes before the delay ends.
    return () => clearTimeout(timer);
  }, [focused]);

  const toggle = (groupId: string) =>
    setOpenGroups((open) => {
      // Changes a copy, because React skips the update when it gets the same set back.
      const next = new Set(open);
      // `delete` returns false when the group was not in the set, which means it was closed and
      // has to be added.
      if (!next.delete(groupId)) next.add(groupId);
      return next;
    });

  return (
    <section
      ref={section}
      className="apps-section wave1-storefront"
      data-testid="wave1-storefront"
      data-broker-policy="hidden"
      data-default-enabled="false"
    >
      <PageTitle
        isSection
        icon={<Blocks size={20} aria-hidden="true" />}
        title={t('Каталог сервисов Tolva ({value0})', { value0: count })}
        description={
          <span
            title={t(
              'Безопасность: каждый сервис изначально выключен, сторонних посредников подключения нет, ничего не удаляется',
            )}
          >
            {t(
              'Все сервисы ({value0}) изначально выключены. Нажмите «Подключить» — Tolva проверит чтение и включит сервис.',
              { value0: count },
            )}
          </span>
        }
        action={<Pill tone="muted">{t('Сервисов: {value0} · чтение', { value0: count })}</Pill>}
      />
      <div className="wave1-search">
        <SearchField
          label={t('Поиск по каталогу сервисов')}
          placeholder={t('Найти сервис или категорию (например, Notion, финансы, Zendesk)…')}
          value={search}
          onChange={setSearch}
        />
        {search && (
          <IconButton label={t('Очистить поиск')} onClick={() => setSearch('')}>
            <X aria-hidden="true" />
          </IconButton>
        )}
      </div>
      {statusLine && (
        <p className="wave1-status" role="status">
          {translateConnectorText(statusLine, language)}
        </p>
      )}
      {visibleGroups.length === 0 && (
        <p className="wave1-nothing">
          {t('По запросу «{value0}» ничего не найдено. Попробуйте другое название или категорию.', {
            value0: query,
          })}
        </p>
      )}
      {visibleGroups.map((found) => (
        <ConnectorGroupSection
          key={found.group.id}
          {...found}
          storefront={storefront}
          isSearch={isSearch}
          isOpen={isSearch || openGroups.has(found.group.id)}
          onToggle={() => toggle(found.group.id)}
          focusedId={focused?.id ?? null}
        />
      ))}
    </section>
  );
}
