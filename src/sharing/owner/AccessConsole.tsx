import { Share2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { emitPageEvent, type SharingViewRequest } from '../../engine/pageEvents';
import type { AccessRequest } from '../../engine/records/accessRequest';
import { formatClock } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { CountBadge } from '../../shell/kit/CountBadge';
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
import { type InviteRow, listInvites } from './inviteRows';
import { PublicationNote } from './PublicationNote';
import './AccessConsole.css';

interface AccessConsoleProps {
  request: SharingViewRequest;
  onClose: () => void;
}

const share = () => emitPageEvent('tolva:r19', { view: 'share' });

/** What an owner has lent, to whom it may go, and what it has cost. */
export function AccessConsole({ request, onClose }: AccessConsoleProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const [tab, setTab] = useState(request.tab === 'requests' ? 'requests' : 'codes');
  const [invites, setInvites] = useState<InviteRow[] | null>(null);
  const [requests, setRequests] = useState<AccessRequest[] | null>(null);
  const [loadedAt, setLoadedAt] = useState(0);
  const [isLoading, setIsLoading] = useState(false);
  const [panel, setPanel] = useState<OpenPanel>(null);
  const action = useAction((failure) => sharingErrorInfo(failure).text);
  const { error, setError } = action;

  const loadCodes = async () => {
    const [rows, leases] = await Promise.all([
      SharingApi.dashboard(),
      // Without them the time of no guest can be made longer, and all else works.
      SharingApi.leases('owner').catch(() => []),
    ]);
    setInvites(listInvites(rows, leases));
    setLoadedAt(Date.now());
  };
  const loadRequests = async () => setRequests(await SharingApi.accessRequests('creator'));
  const reload = () => Promise.all([loadCodes(), loadRequests()]);
  // Neither list waits for the other.
  const begin = async () => {
    const explain = (failure: unknown) => setError(sharingErrorInfo(failure).text);
    setIsLoading(true);
    setError(null);
    await Promise.all([loadCodes().catch(explain), loadRequests().catch(explain)]);
    setIsLoading(false);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it opens
  useEffect(() => {
    void begin();
    // The accounts among which the model of an invite is chosen.
    void engine.loadSection('instances');
  }, []);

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
  const isWhole = invites !== null && requests !== null;
  const isShown = (tab === 'codes' ? invites : requests) !== null;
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
            onClick={share}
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
          {!isWhole && (
            <Button size="sm" disabled={isLoading} onClick={begin}>
              {t('Повторить')}
            </Button>
          )}
        </SharingNotice>
      )}
      <PublicationNote />
      {isWhole && (
        // Guests go on meanwhile, and nothing here moves by itself.
        <div className="access-time">
          <Button variant="ghost" size="sm" disabled={isLoading} onClick={begin}>
            {t('На {value0} · обновить', { value0: formatClock(loadedAt) })}
          </Button>
        </div>
      )}
      {!isShown && (isLoading || !error) && <p role="status">{t('Загружаем…')}</p>}
      {invites && tab === 'codes' && (
        <InviteList
          invites={invites}
          panel={panel}
          onPanel={setPanel}
          action={action}
          reload={reload}
          onShare={share}
        />
      )}
      {requests && tab === 'requests' && (
        <AccessRequests
          requests={requests}
          invites={invites ?? []}
          action={action}
          reload={reload}
          onTopUp={(id) => {
            setPanel({ id, kind: 'topup' });
            setTab('codes');
          }}
        />
      )}
    </SheetLayer>
  );
}
