/*
 * Draws the settings page for computers and servers and brings the user to the part that another
 * place asked for. A pending anchor is taken once on arrival and kept as `target`, which steers
 * scrolling, highlighting and the automatic start of the cloud setup. The polled computer list
 * decides between the cloud card and a hint that one is already connected. Changes made in the
 * cards call back into a shared refresh of the list and the engine's status.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsTab } from '../../settings/tabs/SettingsTab';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { openComputersView } from '../core/openComputersView';
import { useComputerListPoll } from '../core/useComputerListPoll';
import { takePendingSettingsAnchor } from '../picker/settingsAnchor';
import { CloudComputerCard } from '../provisioning/CloudComputerCard';
import { MyComputers, VpsOneCommandCard } from '../servers/MyComputers';
import { SshServersPanel } from '../servers/SshServersPanel';
import { ComputerSetupEntry, ServerPairing, WebToAppHandoffCard } from './AppEntries';
import { Assignments } from './Assignments';
import { DevicesCard } from './DevicesCard';
import '../../settings/frame/settings.css';
import './ComputersSettings.css';

/**
 * Ids that `goTo` looks up in the document. An element carrying one needs a `tabIndex`, as on the
 * hint and the section below, or it could not take the focus.
 */
const CLOUD = 'settings-tolva-cloud-83';
const SERVERS = 'settings-byo-vps-825';

/** How long the parts above may take to come. */
const COMES_WITHIN = 3000;

/** Shows a part of the page once it has been drawn, gives it the focus, and keeps it in sight while
 * the parts above it still come, unless the user goes elsewhere. */
function goTo(id: string, block: ScrollLogicalPosition = 'start'): void {
  // Waits for the next frame so that a state change made just before the call, such as opening the
  // form, can be drawn first. If the part is not in the document by then, nothing happens.
  requestAnimationFrame(() => {
    const part = document.getElementById(id);
    if (!part?.parentElement) return;
    part.scrollIntoView({ block, behavior: 'smooth' });
    // Without `preventScroll` the browser would jump to the part and cut off the smooth scrolling
    // that has just begun.
    part.focus({ preventScroll: true });
    // A `ResizeObserver` also reports once when observation starts. That report is skipped, as it
    // would replace the smooth scrolling with a jump; later ones mean that the page has changed
    // its height.
    let isFirst = true;
    const page = new ResizeObserver(() => {
      if (!isFirst) part.scrollIntoView({ block });
      isFirst = false;
    });
    page.observe(part.parentElement);
    // One signal ends both halves: its abort disconnects the observer and removes the window
    // listeners, so nothing outlives the three seconds.
    const signal = AbortSignal.timeout(COMES_WITHIN);
    const stop = () => page.disconnect();
    signal.addEventListener('abort', stop);
    // Any of these means that the user has taken over, and pulling the page back would work
    // against them.
    for (const type of ['wheel', 'touchmove', 'pointerdown', 'keydown']) {
      window.addEventListener(type, stop, { signal, passive: true });
    }
  });
}

/** Everything about the places where bots work. */
export function ComputersSettings() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const status = useStore(engine, (state) => state.surfaceStatus);
  const assignments = status?.computers ?? [];
  const { data, refresh } = useComputerListPoll(undefined, 10_000);
  const [isFormOpen, setFormOpen] = useState(false);
  const [target, setTarget] = useState<string | null>(null);
  const [isStarting, setStarting] = useState(false);
  const hasArrived = useRef(false);
  const isOnCloud = onCloudHost();

  useEffect(() => {
    // React may run an effect twice on mount in development; the ref keeps the second run from
    // asking for the anchor again.
    if (hasArrived.current) return;
    hasArrived.current = true;
    const anchor = takePendingSettingsAnchor();
    if (anchor) setTarget(anchor);
    // The server section is drawn regardless of the list, so it can be shown at once. The cloud
    // part has to wait for the list, which decides what stands there.
    if (anchor === 'byo-vps') goTo(SERVERS, 'center');
  }, []);
  const hasList = data !== null;
  // Before the list has come, nobody knows whether there is one already.
  useEffect(() => {
    if (hasList && target === 'tolva-cloud') goTo(CLOUD);
  }, [hasList, target]);

  const refreshAll = useCallback(() => {
    refresh();
    void engine.refreshSurfaceStatus();
  }, [engine, refresh]);
  const addServer = () => {
    // On a cloud host the section below holds no form to open, so the request goes to the separate
    // view instead.
    if (isOnCloud) return openComputersView('vps');
    setFormOpen(true);
    goTo(SERVERS);
  };

  // Undefined until the list has come, so the cloud card is drawn meanwhile. A quarantined
  // computer does not count, which leaves the way open to start another.
  const hasCloudComputer = data?.computers.some(
    ({ type, status: state }) => type === 'cloud_computer' && state !== 'quarantined',
  );
  // Whoever has started one follows it to its end, also once it stands in the list.
  const showsStart = isStarting || !hasCloudComputer;
  // The cloud card gets `autoStart` only once the list is there. If that list already holds a
  // usable cloud computer, the hint replaces the card and nothing is started.
  return (
    <SettingsTab label={t('Компьютеры и браузер')}>
      <MyComputers data={data} refresh={refreshAll} />
      <Screen name="UnifiedBridgeCard" />
      <Screen name="BrowserDesktopsSettings" props={{ onSetUpCloud: () => goTo(CLOUD) }} />
      <ComputerSetupEntry />
      <WebToAppHandoffCard />
      <DevicesCard rows={assignments} />
      {showsStart ? (
        <CloudComputerCard
          isOffered={data?.offers.includes('cloud_computer')}
          onOpenByo={addServer}
          onStart={() => setStarting(true)}
          autoStart={hasList && target === 'tolva-cloud'}
        />
      ) : (
        <p id={CLOUD} className="t21-hint" tabIndex={-1}>
          {t('Облачный компьютер уже подключён — он в «Моих компьютерах» выше.')}
        </p>
      )}
      <section
        id={SERVERS}
        className={target === 'byo-vps' ? 'settings-card is-anchor-target-825' : 'settings-card'}
        data-settings-anchor="byo-vps"
        tabIndex={-1}
      >
        <header className="settings-card__head">
          <span className="eyebrow">{t('Облака / BYO VPS')}</span>
          <h3>{t('Свой сервер (VPS / SSH)')}</h3>
        </header>
        {isOnCloud ? (
          <VpsOneCommandCard data={data} refresh={refreshAll} />
        ) : (
          <>
            <ServerPairing />
            <SshServersPanel
              formOpen={isFormOpen}
              onFormOpen={setFormOpen}
              onChanged={refreshAll}
            />
          </>
        )}
      </section>
      {(!data || assignments.length > 0) && <Assignments rows={assignments} />}
      <Screen name="DesktopCard" />
    </SettingsTab>
  );
}
