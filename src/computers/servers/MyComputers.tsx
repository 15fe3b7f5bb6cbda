/*
 * Shows the connected computers in two forms: a card with all of them, and a part about the user's
 * own servers that starts with the install command. Both get the list and a `refresh` callback
 * from outside, and hand that callback to the rows so that a change there reloads the list. A
 * wrapper supplies the card with polled data for pages that have none. Adding a server leads to
 * the same setup view from both.
 */
import { ChevronRight } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { ComputerRows } from '../shared/ComputerRows';
import type { ComputerList } from '../shared/computerRecord';
import { openComputersView } from '../shared/openComputersView';
import { useComputerListPoll } from '../shared/useComputerListPoll';
import { installCommand } from './installCommand';
import '../../settings/layout/settings.css';
import './servers.css';

interface ComputersCardProps {
  /** Null until the list has loaded. */
  data: ComputerList | null;
  /**
   * Serves the refresh button and the `onChanged` of the rows alike.
   */
  refresh: () => void;
}

/**
 * Shared by the two "add" buttons. It takes no arguments, so it can be passed to `onClick`
 * directly and the click event is ignored.
 */
const openServerSetup = () => openComputersView('vps');

/** All computers on which bots can currently work. */
export function MyComputers({
  data,
  refresh,
  isRefreshing,
}: ComputersCardProps & { isRefreshing: boolean }) {
  // The hook has to run before the early return below, because React expects the same hooks on
  // each render, with or without data.
  const { t } = useI18n();
  if (!data) return null;
  return (
    <section className="settings-card" data-my-computers-seq54="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Мои компьютеры')}</span>
        <h3>{t('Где бот может работать прямо сейчас')}</h3>
        <RefreshButton className="t21-end" isLoading={isRefreshing} onRefresh={refresh} />
      </header>
      <p>
        {t(
          'Всё, что подключено к Tolva: облачный компьютер, твой Mac или ПК и свои серверы. Статус обновляется сам.',
        )}
      </p>
      <ComputerRows list={data.computers} onChanged={refresh} />
      {data.computers.length === 0 && (
        <p data-my-computers-seq54-empty="">
          {t('Пока ничего не подключено. Добавь свой сервер или открой Tolva на Mac.')}
        </p>
      )}
      <div className="settings-card__actions">
        <Button data-my-computers-seq54-add="" onClick={openServerSetup}>
          {t('Добавить свой сервер')}
        </Button>
        <Button
          variant="ghost"
          data-my-computers-seq54-where=""
          onClick={() => openComputersView('where')}
        >
          {t('Где работает бот')}
          <ChevronRight aria-hidden="true" />
        </Button>
      </div>
    </section>
  );
}

/** The same list with its own polling, for pages that do not load the computers themselves. */
export function MyComputersSection() {
  // Until the first load succeeds `data` is null and the card renders nothing, so this section
  // takes up no space at first.
  const { data, refresh, isRefreshing } = useComputerListPoll(undefined, 10_000);
  return <MyComputers data={data} refresh={refresh} isRefreshing={isRefreshing} />;
}

/** The install command for new servers, and the connected ones. */
export function VpsOneCommandCard({ data, refresh }: ComputersCardProps) {
  const { t } = useI18n();
  // Unlike the card above, this part also renders without data: null gives an empty array, which
  // hides only the list of servers and leaves the install command and the button usable. A list
  // with other computer types but no `byo_vps` has the same result.
  const servers = data?.computers.filter(({ type }) => type === 'byo_vps') ?? [];
  return (
    <div className="t21-part" data-byo-vps-seq54="">
      <p>
        {t(
          'Свой сервер подключается одной командой: скопируй её в окно сервера и введи одноразовый код из Tolva.',
        )}
      </p>
      <pre className="vps-code" translate="no">
        {installCommand()}
      </pre>
      <div>
        <Button variant="primary" data-byo-vps-seq54-add="" onClick={openServerSetup}>
          {t('Добавить свой сервер')}
        </Button>
      </div>
      {servers.length > 0 && (
        <>
          <h4>{t('Подключённые серверы')}</h4>
          <ComputerRows list={servers} onChanged={refresh} />
        </>
      )}
    </div>
  );
}
