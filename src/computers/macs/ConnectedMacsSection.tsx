/*
 * Shows the account's Macs in one settings card, along with the ways to find, download or open the
 * bridge app. A single list feeds both the rows and the text for an empty list. Its reload
 * function is shared by the refresh button, the bridge finder, a finished disconnect and the panel
 * for this Mac. The panel appears only inside the desktop app. Without any computers, NoMacs
 * chooses one explanation from the state of the list and of the local bridge.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { BridgeCta } from './bridgeFinder/BridgeCta';
import { BridgeDownloadCard } from './bridgeFinder/BridgeDownloadCard';
import { FindBridgeButton, FindBridgeResultCard } from './bridgeFinder/FindBridge';
import { findInstallers } from './bridgeFinder/installers';
import { useFindBridge } from './bridgeFinder/useFindBridge';
import { type LocalBridgeCta, useLocalBridgeCta } from './bridgeFinder/useLocalBridgeCta';
import { MacRows } from './MacRows';
import { isInsideDesktopApp } from './macBridgeAdapter';
import { DEFAULT_SLEEP_LAG_SEC } from './macDevice';
import { type ConnectedMacsResult, useConnectedMacs } from './macDevicesApi';
import { ThisMacPanel } from './ThisMacPanel';
import '../../settings/layout/settings.css';
import './macs.css';

interface ConnectedMacsSectionProps {
  /** Renders the phone layout. */
  compact?: boolean;
}

/** The Macs of the account, with the ways to connect another one. */
export function ConnectedMacsSection({ compact = false }: ConnectedMacsSectionProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { list, reload } = useConnectedMacs();
  const { running, run } = useAction();
  const finder = useFindBridge(reload);
  // A search counts as busy just like a reload, so the focus is looked after whichever of the two
  // header buttons was pressed.
  const section = useFocusAfterBusy(running !== null || finder.busy);
  const bridge = useLocalBridgeCta();

  // Closing removes the result card together with the button that had the focus. The section takes
  // the focus instead, so keyboard users keep their place, and preventScroll stops the page from
  // jumping.
  const closeResult = () => {
    finder.clear();
    section.current?.focus({ preventScroll: true });
  };
  // MacRows calls this only after the server has accepted the removal. The notice is set before
  // the reload, so the user need not wait for the new list to learn the outcome. The promise
  // resolves when the reload has ended.
  const onDisconnected = async (label: string) => {
    engine.setNotice(t('Компьютер отключён: {value0}', { value0: label }));
    bridge.afterDisconnect(label);
    await run('reload', reload);
  };
  // With tabIndex -1 the section can receive the focus from code without becoming a stop for the
  // Tab key. closeResult has no effect on the focus without it.
  return (
    <section
      ref={section}
      tabIndex={-1}
      className={compact ? 'settings-card mac-r17 mac-r17--compact' : 'settings-card mac-r17'}
      data-connected-computers-r17={list?.source ?? 'loading'}
    >
      <header className="settings-card__head">
        <span className="eyebrow">{t('Подключите свой Mac к Tolva')}</span>
        <h3>{t('Подключённые компьютеры')}</h3>
        <div className="mac-r17__actions">
          <FindBridgeButton busy={finder.busy} onClick={finder.run} />
          <RefreshButton
            aria-label={t('Обновить список компьютеров')}
            disabled={running !== null}
            isLoading={running !== null}
            onRefresh={() => run('reload', reload)}
          />
        </div>
      </header>
      {finder.result && <FindBridgeResultCard result={finder.result} onClose={closeResult} />}
      <p>
        {t(
          'Tolva может выполнять задачи прямо на вашем Mac: открывать приложения, нажимать и заполнять формы по вашей команде. macOS попросит два разрешения, один раз — без них бот не сможет работать руками. Никакой фоновой записи. Всё под вашим контролем: пауза в 1 клик, а доступ можно выключить в любой момент в настройках.',
        )}
      </p>
      {bridge.auto.cta === 'download' ? (
        <BridgeDownloadCard latest={bridge.auto.latest} />
      ) : (
        <BridgeCta auto={bridge.auto} onConnectClick={bridge.onConnectClick} />
      )}
      <p>
        {t('Если Mac уснул без сети, статус сменится на «Не в сети» с задержкой до {value0} сек.', {
          value0: DEFAULT_SLEEP_LAG_SEC,
        })}
      </p>
      {list?.computers.length ? (
        <MacRows macs={list.computers} onDisconnected={onDisconnected} />
      ) : (
        <NoMacs list={list} auto={bridge.auto} />
      )}
      {isInsideDesktopApp() && <ThisMacPanel onChanged={reload} />}
    </section>
  );
}

/** Explains why the list is empty. */
function NoMacs({
  list,
  auto,
}: { list: ConnectedMacsResult | null } & Pick<LocalBridgeCta, 'auto'>) {
  const { t } = useI18n();
  // No list means that no result has arrived yet, which must not be read as an account without
  // Macs. The later checks also rely on the list being present.
  if (!list) {
    return (
      <p className="mac-r17__wait" role="status">
        <Spinner />
        {t('Проверяем компьютеры…')}
      </p>
    );
  }
  // Comes before the hints about linking, as those would send the user to steps that cannot
  // succeed on this server.
  if (list.source === 'unavailable') {
    return (
      <p>
        {t(
          'Подключение Mac к Tolva на этом сервере пока не включено. Ваш Mac появится здесь, как только его включат.',
        )}
      </p>
    );
  }
  if (list.error) {
    return (
      <p role="alert">{t('Не удалось загрузить компьютеры ({value0}).', { value0: list.error })}</p>
    );
  }
  // The section renders ThisMacPanel under this same condition, so the text can point to the
  // button below.
  if (isInsideDesktopApp()) {
    return <p>{t('Этот Mac ещё не подключён. Нажмите «Подключить этот Mac к облаку» ниже.')}</p>;
  }
  // For every value except 'download' the section shows BridgeCta in place of the download card.
  // This text refers to that button, so both conditions must change together.
  if (auto.cta !== 'download') {
    return (
      <p>{t('Пока нет подключённых Mac. Tolva Bridge уже на этом Mac — нажмите кнопку выше.')}</p>
    );
  }
  // The download is mentioned only if findInstallers returns something for the latest release;
  // otherwise the text would point to an installer that is not offered.
  return (
    <p>
      {findInstallers(auto.latest)
        ? t(
            'Компьютеров пока нет. Скачайте и запустите Tolva Bridge выше — он сам поставится в Программы и откроется.',
          )
        : t('Пока нет подключённых Mac.')}
    </p>
  );
}
