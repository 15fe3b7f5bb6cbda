/*
 * Renders the settings card that starts a cloud computer or leads to the setup of the user's own
 * server. One CloudProvisioner per mounted card does the work and publishes its state through a
 * store; the card rerenders from that store and keeps no progress of its own. Buttons call start
 * or check on the provisioner, and the result comes back as a new state. The progress area appears
 * as soon as the state holds a provision to show, and its step decides which texts and buttons are
 * visible.
 */
import { Check, Circle, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { openComputersView } from '../shared/openComputersView';
import { CloudProvisioner, type CloudProvisionerState } from './CloudProvisioner';
import { type CloudProvisionState, provisionSteps } from './provisionApi';
import './CloudComputerCard.css';

interface CloudComputerCardProps {
  /** Opens the setup of the user's own server. */
  onOpenByo: () => void;
  /** Called when the card starts to show the progress of a new computer. */
  onStart?: () => void;
  /**
   * Starts provisioning when the card mounts, without a click. The default is false.
   */
  autoStart?: boolean;
  /** Whether the engine offers cloud computers. If not, the card offers only an own server. */
  isOffered: boolean;
}

/**
 * Asks the page to open the live screen through an event, so the card needs no reference to it. A
 * provision without a session id falls back to the session "primary".
 */
const openLiveScreen = ({ liveScreenSessionId }: CloudProvisionState): void =>
  emitPageEvent('tolva:open-live-screen', { sessionId: liveScreenSessionId ?? 'primary' });

/** Starts a cloud computer and shows the progress until it is ready. */
export function CloudComputerCard({
  onOpenByo,
  onStart,
  autoStart = false,
  isOffered,
}: CloudComputerCardProps) {
  const { t } = useI18n();
  // The initializer function runs only for the first render, so rerenders keep the same
  // provisioner and its running work. Creating it directly in the body would lose the state on
  // each render.
  const [provisioner] = useState(() => new CloudProvisioner());
  // Selects the whole state, so any change in the store rerenders the card.
  const state = useStore(provisioner.store, (known) => known);
  const { shown, error } = state;
  const isReady = shown?.step === 'ready';
  // The cleanup also stops work that was started with the button, because it does not depend on
  // autoStart. It runs on unmount and whenever autoStart changes.
  useEffect(() => {
    if (autoStart) void provisioner.start();
    return () => provisioner.stop();
  }, [provisioner, autoStart]);
  const hasStarted = shown !== null;
  // Depends on whether a provision is shown, not on the provision itself, so moving from one step
  // to the next does not call onStart again. A stable onStart keeps it to one call per start.
  useEffect(() => {
    if (hasStarted) onStart?.();
  }, [hasStarted, onStart]);

  // An error of null means that nothing went wrong, while an empty string is a failure without a
  // text of its own and gets the general message. isOffered hides only the cloud option: progress
  // and errors still appear below. Attributes set to undefined are left out by React, so
  // data-cloud83-provisioned exists only once the computer is ready.
  return (
    <section
      className="settings-card"
      id="settings-tolva-cloud-83"
      data-settings-anchor="tolva-cloud"
      tabIndex={-1}
    >
      <header className="settings-card__head">
        <span className="eyebrow">{t('Облачный компьютер')}</span>
        <h3>{t('Где работает ваш облачный компьютер')}</h3>
      </header>
      <div className="cloud83-paths">
        {isOffered && (
          <div data-cloud-path="tolva">
            <h4>{t('Tolva Cloud Computer')}</h4>
            <p>
              {t(
                'Отдельный рабочий стол Tolva, который работает круглосуточно. Запуск одним нажатием, затем откроется Live Screen.',
              )}
            </p>
            <Pill tone={isReady ? 'success' : 'muted'}>
              {isReady ? t('Подключено') : t('Доступно для вашего аккаунта')}
            </Pill>
            <Button
              variant="primary"
              data-cloud83-tolva="provision"
              data-cloud83-provisioned={isReady ? '' : undefined}
              onClick={() => (isReady ? openLiveScreen(shown) : provisioner.start())}
            >
              {isReady ? t('Открыть Tolva Cloud Computer') : t('Запустить Tolva Cloud Computer')}
            </Button>
          </div>
        )}
        <div data-cloud-path="byo">
          <h4>{t('Свой сервер (VPS / SSH)')}</h4>
          <p>
            {t(
              'Любой ваш Linux-сервер по SSH: ключ из ssh-agent, путь к ключу или алиас из ~/.ssh/config. Без паролей.',
            )}
          </p>
          <Button variant="primary" data-cloud83-byo="" onClick={onOpenByo}>
            {t('Добавить свой сервер')}
          </Button>
        </div>
      </div>
      {shown && <Progress state={state} shown={shown} run={provisioner} />}
      {error !== null && (
        <p role="alert">
          {error || t('Облачный компьютер не запустился. Запрос можно безопасно повторить.')}
        </p>
      )}
    </section>
  );
}

/**
 * shown is the same provision as state.shown, passed separately because the card has already ruled
 * out null.
 */
interface ProgressProps {
  state: CloudProvisionerState;
  shown: CloudProvisionState;
  run: CloudProvisioner;
}

/**
 * Shows the steps and, depending on the state, a waiting text, a stall message with a button to
 * check again, or the buttons for a finished or failed provision.
 */
function Progress({ state, shown, run: provisioner }: ProgressProps) {
  const { t } = useI18n();
  const { stall, isPreparing, isChecking } = state;
  const { step, requestId, tenantId } = shown;
  // "ready" and "failed" are final. Checking this keeps a leftover stall or isPreparing value from
  // showing a waiting text or a stall message next to the final buttons. While the provision is
  // open, a stall replaces the waiting text, and any stall other than "timeout" is described as a
  // connection problem.
  const isOpen = step !== 'ready' && step !== 'failed';
  return (
    <div
      className="cloud83-progress"
      role="status"
      aria-live="polite"
      data-provision-step={step}
      data-provision-request={requestId}
      data-provision-tenant={tenantId ?? undefined}
      data-provision-stalled={stall ?? undefined}
    >
      <ProvisionSteps step={step} />
      <small>{t('Запрос {value0}', { value0: requestId.slice(0, 8) })}</small>
      {isPreparing && !stall && isOpen && <p>{t('Готовим машину… это может занять до 3 мин')}</p>}
      {stall && isOpen && (
        <>
          <p role="alert">
            {stall === 'timeout'
              ? t(
                  'Машина ещё не готова. Настройка идёт дольше обычного — проверьте состояние ещё раз.',
                )
              : t(
                  'Не удалось связаться с провизионером Tolva Cloud. Повтор безопасен — запрос идемпотентный.',
                )}
          </p>
          <Button
            disabled={isChecking}
            data-provision-check-again=""
            onClick={() => provisioner.check()}
          >
            {isChecking && <Spinner />}
            {t('Проверить снова')}
          </Button>
        </>
      )}
      {step === 'ready' && (
        <div className="settings-card__actions">
          <Button variant="primary" data-provision-live="" onClick={() => openLiveScreen(shown)}>
            {t('Открыть Live Screen')}
          </Button>
          <Button data-seq66-provision-package="" onClick={() => openComputersView('package')}>
            {t('Выбрать готовый набор')}
          </Button>
        </div>
      )}
      {step === 'failed' && <Button onClick={() => provisioner.start()}>{t('Повторить')}</Button>}
    </div>
  );
}

/**
 * There is no icon for "active": that step shows a spinner instead.
 */
const stepIcons = { done: Check, failed: X, todo: Circle };

/**
 * Draws one row for each entry of provisionSteps. labels needs a text for every entry, so a new
 * step has to be added here too.
 */
function ProvisionSteps({ step }: { step: CloudProvisionState['step'] }) {
  const { t } = useI18n();
  const labels = {
    requested: t('Заявка создана'),
    allocating: t('Выделяем ресурсы'),
    booting: t('Запускаем компьютер'),
    healthcheck: t('Проверка готовности'),
    ready: t('Готов'),
  };
  // "failed" is an outcome and not a position in the list, so it gets -1, which matches no row.
  const currentIndex = step === 'failed' ? -1 : provisionSteps.indexOf(step);
  // With a current index of 2, rows 0 and 1 are done, row 2 is active and the later ones are still
  // to do.
  const getStepState = (index: number) => {
    if (step === 'failed') return index === 0 ? 'failed' : 'todo';
    // "ready" needs its own check. By index alone, its row would count as active and keep spinning
    // after the computer is ready.
    if (step === 'ready' || index < currentIndex) return 'done';
    return index === currentIndex ? 'active' : 'todo';
  };
  return (
    <ol>
      {provisionSteps.map((one, index) => {
        const stepState = getStepState(index);
        // Handling "active" first leaves only states that have an entry in stepIcons.
        const Icon = stepState === 'active' ? null : stepIcons[stepState];
        return (
          <li key={one} className={`is-${stepState}`} data-step={one}>
            {Icon ? <Icon aria-hidden="true" /> : <Spinner />}
            {labels[one]}
          </li>
        );
      })}
    </ol>
  );
}
