/*
 * Puts together the settings page for computers and links its sections. A polled computer list
 * decides how the cloud section looks, while the engine's surface status supplies the assignments.
 * A pending anchor, taken once on mount, selects the section to scroll to and can also start a
 * cloud computer. Changes made in the server section go back through `refreshAll`, which updates
 * both sources.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsTab } from '../../settings/tabs/SettingsTab';
import { scrollToSection } from '../../shell/kit/scrollToSection';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { takePendingSettingsAnchor } from '../picker/settingsAnchor';
import { CloudComputerCard } from '../provisioning/CloudComputerCard';
import { MyComputers, VpsOneCommandCard } from '../servers/MyComputers';
import { SshServersPanel } from '../servers/SshServersPanel';
import { openComputersView } from '../shared/openComputersView';
import { useComputerListPoll } from '../shared/useComputerListPoll';
import { ComputerAssignments } from './ComputerAssignments';
import { ComputerSetupEntry, ServerPairing, WebToAppHandoffCard } from './ComputerSetupCards';
import { DevicesCard } from './DevicesCard';
import '../../settings/layout/settings.css';
import './ComputersSettings.css';

const CLOUD_SECTION_ID = 'settings-tolva-cloud-83';
const SERVERS_SECTION_ID = 'settings-byo-vps-825';

/** The settings page for all computers and places where bots can work. */
export function ComputersSettings() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const status = useStore(engine, (state) => state.surfaceStatus);
  const assignments = status?.computers ?? [];
  const { data, refresh, isRefreshing } = useComputerListPoll(undefined, 10_000);
  const [isFormOpen, setFormOpen] = useState(false);
  const [target, setTarget] = useState<string | null>(null);
  const [isStarting, setStarting] = useState(false);
  // Survives a repeated run of the mount effect, as in React's Strict Mode. The second run
  // therefore does not try to take the anchor again.
  const hasReadAnchor = useRef(false);
  const isOnCloud = onCloudHost();

  useEffect(() => {
    if (hasReadAnchor.current) return;
    hasReadAnchor.current = true;
    const anchor = takePendingSettingsAnchor();
    if (anchor) setTarget(anchor);
    // The server section is present from the first render, so this scroll does not have to wait
    // for the list.
    if (anchor === 'byo-vps') scrollToSection(SERVERS_SECTION_ID, 'center');
  }, []);
  // A boolean serves as the dependency because `data` may change with a poll. The scroll then
  // happens when the list first arrives and does not pull the user back later.
  const hasList = data !== null;
  // Scrolls only after the list has loaded, because the cloud section looks different if the
  // account already has a cloud computer.
  useEffect(() => {
    if (hasList && target === 'tolva-cloud') scrollToSection(CLOUD_SECTION_ID);
  }, [hasList, target]);

  // The list and the assignments come from different requests, so refreshing one would leave the
  // other outdated.
  const refreshAll = useCallback(() => {
    refresh();
    void engine.refreshSurfaceStatus();
  }, [engine, refresh]);
  // On a cloud host the server section has no form to open, so the user is sent to the separate
  // view instead. Elsewhere the form opens in place and the page scrolls to it.
  const addServer = () => {
    if (isOnCloud) return openComputersView('vps');
    setFormOpen(true);
    scrollToSection(SERVERS_SECTION_ID);
  };

  // A quarantined computer does not count, so the card for starting one is offered again. While
  // the list is loading the result is undefined, and the card is shown.
  const hasCloudComputer = data?.computers.some(
    ({ type, status: state }) => type === 'cloud_computer' && state !== 'quarantined',
  );
  // Keeps the progress visible until the start has finished, although the new computer is already
  // in the list.
  const showsCloudCard = isStarting || !hasCloudComputer;
  // The comparison turns the undefined value during loading into false. `autoStart` therefore
  // can't become true before the list confirms the offer.
  const isCloudOffered = data?.offers.includes('cloud_computer') === true;
  // The card and the hint stand for the same section, and the hint carries the section id so that
  // scrolling finds it. Its `tabIndex` of -1 lets code focus it without adding a tab stop. The
  // assignments are shown while the list is loading, and afterwards only if there are some.
  return (
    <SettingsTab label={t('Компьютеры и браузер')}>
      <MyComputers data={data} refresh={refreshAll} isRefreshing={isRefreshing} />
      <Screen name="UnifiedBridgeCard" />
      <Screen
        name="BrowserDesktopsSettings"
        props={{ onSetUpCloud: () => scrollToSection(CLOUD_SECTION_ID) }}
      />
      <ComputerSetupEntry />
      <WebToAppHandoffCard />
      <DevicesCard rows={assignments} />
      {showsCloudCard ? (
        <CloudComputerCard
          isOffered={isCloudOffered}
          onOpenByo={addServer}
          onStart={() => setStarting(true)}
          autoStart={isCloudOffered && target === 'tolva-cloud'}
        />
      ) : (
        <p id={CLOUD_SECTION_ID} className="t21-hint" tabIndex={-1}>
          {t('Облачный компьютер уже подключён — он в «Моих компьютерах» выше.')}
        </p>
      )}
      <section
        id={SERVERS_SECTION_ID}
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
      {(!data || assignments.length > 0) && <ComputerAssignments rows={assignments} />}
      <Screen name="DesktopCard" />
    </SettingsTab>
  );
}
