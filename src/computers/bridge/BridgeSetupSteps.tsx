/*
 * Holds the views for the stages of connecting this computer: taking over from another bridge app,
 * switching, granting permissions, confirming a code, reporting an error and offering the
 * connection. They keep no state of their own. What they show comes from the card or from the
 * active pairing, and their buttons call back into it, so moving on to another step is decided by
 * the owner of that data.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { tccReady } from './bridgeStatus';
import { bridgeHostName } from './bridgeUrls';
import { type ActivePairing, openVerificationPage } from './runBridgePairing';
import { TccChecklist } from './TccChecklist';
import type { BridgeCard } from './useBridgeCard';

/**
 * A spinner with a text. The status role lets screen readers announce the waiting without moving
 * the focus.
 */
const PendingStatus = ({ text }: { text: string }) => (
  <p className="ub19f-wait" role="status">
    <Spinner />
    {text}
  </p>
);

/**
 * Shown when another bridge app already connects this computer to the bots. Only one of them may
 * be connected at a time, so the user has to confirm the change.
 */
export function TakeOverStep({ card }: { card: BridgeCard }) {
  const { t } = useI18n();
  // The version is optional. When known it is inserted with a leading space, so "1.4" reads
  // "Bridge 1.4" and a missing version leaves no gap before the full stop.
  const version = card.status?.conflict?.version;
  // The checkbox and the button depend on handoffFromStandalone; without it the step is a plain
  // notice. Any running action of the card disables the button, but the spinner appears just for
  // the handoff itself. While the card shows an error, the button drops to the secondary style.
  return (
    <div className="ub19f-step" role="alert" data-ub19f-conflict="">
      <strong>{t('Найден отдельный Tolva Bridge — переключите управление на Tolva.app')}</strong>
      <p>
        {t(
          'Сейчас этим компьютером управляет отдельный Tolva Bridge{value0}. Tolva.app не открывает второе подключение, пока вы не переключитесь. Компьютер остаётся онлайн всё время переключения.',
          { value0: version ? ` ${version}` : '' },
        )}
      </p>
      {card.bridge?.handoffFromStandalone && (
        <>
          <label className="ub19f-check">
            <input
              type="checkbox"
              checked={card.stopsAutostart}
              onChange={(event) => card.setStopsAutostart(event.target.checked)}
            />
            {t('Выключить автозапуск отдельного Bridge (приложение не удаляется)')}
          </label>
          <Button
            variant={card.card.kind === 'error' ? 'secondary' : 'primary'}
            disabled={card.busy !== null}
            data-ub19f-handoff=""
            onClick={card.takeOver}
          >
            {card.busy === 'handoff' && <Spinner />}
            {t('Переключиться на Tolva.app')}
          </Button>
        </>
      )}
    </div>
  );
}

/**
 * Has no button and takes no props: the user can neither cancel nor confirm at this point.
 */
export function SwitchingStep() {
  const { t } = useI18n();
  return (
    <div className="ub19f-step" role="status" data-ub19f-switching="">
      <strong>{t('Переключаем…')}</strong>
      <p>
        {t(
          'Tolva.app принимает управление у отдельного Bridge и ждёт подтверждения от Tolva Cloud.',
        )}
      </p>
    </div>
  );
}

/**
 * There is no button to continue, because the text promises that the connection goes on once both
 * permissions are granted. That step has to come from the owner of the card; the view itself just
 * displays card.tcc and offers to cancel.
 */
export function PermissionsStep({ card }: { card: BridgeCard }) {
  const { t } = useI18n();
  return (
    <div className="ub19f-step" data-ub19f-permissions="">
      <strong>{t('Один шаг: права macOS для Tolva.app')}</strong>
      <p>
        {t(
          'Выдайте два разрешения один раз — их хватит и для локального режима, и для Tolva Cloud. Как только оба станут зелёными, подключение продолжится само.',
        )}
      </p>
      <TccChecklist tcc={card.tcc} />
      <PendingStatus text={t('Ждём права…')} />
      <Button variant="ghost" onClick={card.cancel}>
        {t('Отмена')}
      </Button>
    </div>
  );
}

/**
 * Takes the pairing data directly instead of the whole card, so the code view can be used by any
 * caller that has an active pairing.
 */
interface CodeStepProps extends ActivePairing {
  onCancel: () => void;
}

export function CodeStep({ userCode, url, purpose, onCancel }: CodeStepProps) {
  const { t } = useI18n();
  // The purpose changes the explanation and the data attribute, nothing else. For a handoff the
  // text says that the old bridge keeps working until the user confirms; for other purposes it
  // asks the user to compare the code with the one in the browser. The button opens the same page
  // again, in case the first window was closed.
  return (
    <div className="ub19f-step" data-ub19f-pairing={purpose}>
      <strong>{t('Подтвердите код на {value0}', { value0: bridgeHostName() })}</strong>
      <p>
        {purpose === 'handoff'
          ? t(
              'Tolva.app сначала получит своё подключение — отдельный Bridge работает, пока вы не подтвердите.',
            )
          : t(
              'Мы открыли страницу привязки в браузере. Проверьте, что код совпадает, и нажмите «Подтвердить».',
            )}
      </p>
      <output className="ub19f-code" aria-label={t('Код подключения')} data-ub19f-code="">
        {userCode}
      </output>
      <PendingStatus text={t('Ждём подтверждения…')} />
      <div className="settings-card__actions">
        <Button onClick={() => openVerificationPage(url)}>{t('Открыть ещё раз')}</Button>
        <Button variant="ghost" onClick={onCancel}>
          {t('Отмена')}
        </Button>
      </div>
    </div>
  );
}

export function BridgeError({ card }: { card: BridgeCard }) {
  const { t } = useI18n();
  // This check also narrows the type: message and retry can be read below because the kind is
  // known to be an error. For other kinds the component renders nothing, so a caller may place it
  // without a condition.
  if (card.card.kind !== 'error') return null;
  const { message, retry } = card.card;
  // The kind of retry selects the label, and both labels run the same card.retry, which has to
  // tell the cases apart itself. An error without a retry kind can just be closed.
  return (
    <div className="ub19f-step" data-ub19f-error="">
      <p role="alert">{message}</p>
      <div className="settings-card__actions">
        {retry && (
          <Button variant="primary" size="sm" data-ub19f-retry={retry} onClick={card.retry}>
            {retry === 'close-old' ? t('Закрыть старый Bridge и повторить') : t('Повторить')}
          </Button>
        )}
        <Button variant="ghost" size="sm" onClick={card.close}>
          {t('Закрыть')}
        </Button>
      </div>
    </div>
  );
}

export function ConnectStep({ card }: { card: BridgeCard }) {
  const { t } = useI18n();
  // A relink is the same step with an explanation in front and another button label; the action is
  // card.connect in both cases.
  const isRelink = card.phase === 'relink';
  // Missing permissions change the pill but do not disable the button, so the user can connect
  // first and grant them afterwards. The button is blocked while any action of the card runs.
  return (
    <div className="ub19f-step" data-ub19f-offer="">
      {isRelink && (
        <p>
          {t(
            'Привязка этого компьютера устарела или была отозвана. Подключите его заново — это займёт полминуты.',
          )}
        </p>
      )}
      <ul className="ub19f-list">
        <li>{t('Живой экран для вас и ботов')}</li>
        <li>{t('Управление: клики, ввод, приложения')}</li>
        <li>{t('Пауза в 1 клик в шапке и в меню-баре')}</li>
      </ul>
      {tccReady(card.tcc) ? (
        <Pill tone="success">{t('Права macOS уже выданы')}</Pill>
      ) : (
        <Pill>{t('Понадобятся 2 разрешения macOS')}</Pill>
      )}
      <Button
        variant="primary"
        disabled={card.busy !== null}
        data-ub19f-connect=""
        onClick={card.connect}
      >
        {card.busy === 'connect' && <Spinner />}
        {isRelink ? t('Переподключить') : t('Подключить к Tolva Cloud')}
      </Button>
    </div>
  );
}
