/*
 * Shows a sheet with two tabs, one for the invites and one for the requests for access. Both lists
 * are loaded when it opens and held here, and null marks a list that has not loaded yet.
 * InviteList and AccessRequests receive the lists together with one shared action, so a failure in
 * either appears in the same notice above them. They change the lists through callbacks, which
 * lets the screen show a result without waiting for the reload that follows.
 */
import { Share2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { emitPageEvent, type SharingViewRequest } from '../../engine/pageEvents';
import type { AccessRequest } from '../../engine/records/accessRequest';
import { formatTimeOfDay } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { CountBadge } from '../../shell/kit/CountBadge';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { Tabs } from '../../shell/kit/Tabs';
import { ToolButton } from '../../shell/kit/ToolButton';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { SharingNotice } from '../SharingNotice';
import { sharingErrorInfo } from '../sharingErrors';
import { AccessRequests } from './AccessRequests';
import { InviteList, type OpenPanel } from './InviteList';
import { buildInviteRows, type InviteRow } from './inviteRows';
import { PublicationNote } from './PublicationNote';
import './AccessConsole.css';

interface AccessConsoleProps {
  request: SharingViewRequest;
  onClose: () => void;
}

/**
 * Only emits an event. The console does not close itself here.
 */
const openShareSheet = () => emitPageEvent('tolva:r19', { view: 'share' });

/** Lists the bots that the owner shares, their guests and costs, and the requests for access. */
export function AccessConsole({ request, onClose }: AccessConsoleProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The request is read for the first render only, so a later change of the prop does not switch
  // the tab. Any tab other than 'requests' opens the codes.
  const [tab, setTab] = useState(request.tab === 'requests' ? 'requests' : 'codes');
  // An empty array means loaded and empty, unlike null. A failed refresh leaves the earlier rows
  // in place.
  const [invites, setInvites] = useState<InviteRow[] | null>(null);
  const [requests, setRequests] = useState<AccessRequest[] | null>(null);
  const [loadedAt, setLoadedAt] = useState(0);
  const [isLoading, setIsLoading] = useState(false);
  // The open panel is kept here and not in InviteList, because a request on the other tab can open
  // it too.
  const [panel, setPanel] = useState<OpenPanel>(null);
  // Failures of actions and of loading share one error slot, since load writes to it through
  // setError as well.
  const action = useAction((failure) => sharingErrorInfo(failure).text);
  const { error, setError } = action;

  // Rejects when the dashboard fails, and callers deal with that. The rows are set after both
  // answers have arrived, because buildInviteRows needs the invites and the leases together.
  const loadCodes = async () => {
    const [rows, leases] = await Promise.all([
      SharingApi.dashboard(),
      // If the leases cannot be loaded, the invites are still shown. Only the button that extends
      // an access is missing then.
      SharingApi.leases('owner').catch(() => []),
    ]);
    setInvites(buildInviteRows(rows, leases));
    // The time on the refresh button is that of the last successful load of the codes.
    setLoadedAt(Date.now());
  };
  const loadRequests = async () => setRequests(await SharingApi.accessRequests('creator'));
  // What an action has changed is shown already, so a failure here is not a failure of the action.
  const reload = () => Promise.allSettled([loadCodes(), loadRequests()]);
  // Shows each list as soon as it has loaded.
  const load = async () => {
    // If both lists fail, the later failure replaces the text of the earlier one.
    const showError = (failure: unknown) => setError(sharingErrorInfo(failure).text);
    setIsLoading(true);
    setError(null);
    // Each list has its own catch, so one failure does not hold back the other list. It also means
    // that Promise.all does not reject, and isLoading is reset after a failure too.
    await Promise.all([loadCodes().catch(showError), loadRequests().catch(showError)]);
    setIsLoading(false);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads once, when the panel opens
  useEffect(() => {
    void load();
    // The panel that changes the model of an invite needs the model accounts.
    void engine.loadSection('instances');
  }, []);

  // The badge on the requests appears once they have loaded and at least one is waiting.
  const tabs = [
    { id: 'codes', label: t('Коды') },
    {
      id: 'requests',
      label: (
        <>
          {t('Заявки')}
          {requests && requests.length > 0 && <CountBadge value={requests.length} max={9} />}
        </>
      ),
    },
  ];
  // Until both lists have loaded once, an error comes with a retry button. After that the refresh
  // button takes over, even if a later load fails.
  const hasLoadedAll = invites !== null && requests !== null;
  // Concerns the chosen tab alone, so one tab can show its list while the other still says that it
  // is loading. The loading text also covers the very first render, when the effect has not run
  // yet and isLoading is still false.
  const isTabLoaded = (tab === 'codes' ? invites : requests) !== null;
  return (
    <SheetLayer
      label={t('Коды и доступы')}
      className="r19-layer r19-layer--wide"
      testId="r19-console"
      onClose={onClose}
    >
      <SheetTopBar
        title={t('Коды и доступы')}
        onClose={onClose}
        right={
          <ToolButton
            className="r18-round"
            icon={Share2}
            label={t('Поделиться ботом')}
            data-r19-console-share=""
            onClick={openShareSheet}
          />
        }
      />
      <Tabs
        label={t('Коды и доступы')}
        tabs={tabs}
        chosen={tab}
        onChoose={setTab}
        dataAttribute="data-r19-tab"
      />
      {error && (
        <SharingNotice tone="error">
          <p>{error}</p>
          {!hasLoadedAll && (
            <Button size="sm" disabled={isLoading} onClick={load}>
              {t('Повторить')}
            </Button>
          )}
        </SharingNotice>
      )}
      <PublicationNote />
      {hasLoadedAll && (
        // The lists do not update by themselves, so the button shows their age.
        <div className="access-time">
          <RefreshButton
            label={t('На {value0} · обновить', { value0: formatTimeOfDay(loadedAt) })}
            disabled={isLoading}
            isLoading={isLoading}
            onRefresh={load}
          />
        </div>
      )}
      {!isTabLoaded && (isLoading || !error) && <p role="status">{t('Загружаем…')}</p>}
      {invites && tab === 'codes' && (
        <InviteList
          invites={invites}
          panel={panel}
          onPanelChange={setPanel}
          action={action}
          onInviteChange={(id, changes) =>
            setInvites(
              (all) => all?.map((one) => (one.id === id ? { ...one, ...changes } : one)) ?? null,
            )
          }
          reload={reload}
          onShare={openShareSheet}
        />
      )}
      {requests && tab === 'requests' && (
        <AccessRequests
          requests={requests}
          invites={invites ?? []}
          action={action}
          onAnswered={(id) => setRequests((all) => all?.filter((one) => one.id !== id) ?? null)}
          reload={reload}
          onTopUp={(id) => {
            // React applies both updates in one render, so InviteList mounts with the top-up panel
            // of this invite already open.
            setPanel({ id, kind: 'topup' });
            setTab('codes');
          }}
        />
      )}
    </SheetLayer>
  );
}
