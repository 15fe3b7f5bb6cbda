/*
 * Draws a computer's screen with its control bar, notices, buttons and the last few audit steps.
 * The screen state lives in a store from createComputerScreen; the view subscribes to it, feeds
 * browser events into it and calls its methods from the buttons. The DOM element reaches the store
 * through a callback ref, which starts the connection on mount and ends it on unmount. The step
 * list loads separately and doesn't touch that store.
 */
import { useCallback, useEffect, useState } from 'react';
import * as calls from '../../engine/endpoints/screenSessions';
import { formatTimeOfDay } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { openViewer } from '../../screen/vnc/screenViewer';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import {
  type ComputerAuditRow,
  type ComputerRecord,
  isOwnHardware,
} from '../shared/computerRecord';
import { loadAuditLog, putToSleep, revokeComputer } from '../shared/computersApi';
import { ComputerScreenBar } from './ComputerScreenBar';
import { ComputerScreenStage } from './ComputerScreenStage';
import { createComputerScreen } from './createComputerScreen';
import './ComputerScreenView.css';

const MAX_STEPS = 4;

interface ComputerScreenViewProps {
  computer: ComputerRecord;
  handoverId?: string | undefined;
  onAudit: () => void;
  onClose: () => void;
}

function RecentSteps({ computer }: { computer: ComputerRecord }) {
  const { t } = useI18n();
  const [rows, setRows] = useState<ComputerAuditRow[]>([]);
  useEffect(() => {
    // Cleared when the computer changes or the view unmounts, so that a late answer for the
    // earlier computer can't overwrite the rows. A failed load is ignored, and without rows the
    // section is left out.
    let isCurrent = true;
    loadAuditLog(computer).then(
      (all) => isCurrent && setRows(all.slice(0, MAX_STEPS)),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [computer]);
  if (rows.length === 0) return null;
  return (
    <section className="t21-steps">
      <h3>{t('Последние шаги')}</h3>
      <ul>
        {rows.map(({ id, at, summary, sensitive }) => (
          <li key={id} className={sensitive ? 'is-sensitive' : undefined}>
            <time>{formatTimeOfDay(at)}</time> {sensitive ? t(summary) : summary}
          </li>
        ))}
      </ul>
    </section>
  );
}

/** The screen of a bot's computer, with controls to take over, pause or disconnect. */
export function ComputerScreenView(props: ComputerScreenViewProps) {
  const { computer, handoverId, onAudit, onClose } = props;
  const { t } = useI18n();
  // The initializer runs for the first render and the store is then kept. A new store on each
  // render would lose the session and lease held in its closure.
  const [screen] = useState(() => createComputerScreen({ computer, calls, openViewer }));
  const { phase, isFrameMode, isBusy, error } = useStore(screen, (now) => now);
  // Once the handover bar reports a resume, the control bar gets a copy of the record with
  // screenMode 'BOT_ACTIVE'; the computer prop itself stays unchanged.
  const [isHelped, setHelped] = useState(false);
  const isOwn = isOwnHardware(computer);
  const isControlled = phase === 'controlled';
  // Must stay the same function between renders. React calls a changed ref callback with null and
  // then with the element, so an inline function would close and reopen the connection on every
  // render.
  const targetRef = useCallback(
    (element: HTMLElement | null) => screen.setTarget(element),
    [screen],
  );

  useEffect(() => {
    // One abort removes all three listeners. The online and offline handlers can be passed
    // unbound, because they use closure variables and not `this`.
    const end = new AbortController();
    const { signal } = end;
    const updateVisibility = () => screen.handleVisibilityChange(document.hidden);
    document.addEventListener('visibilitychange', updateVisibility, { signal });
    window.addEventListener('offline', screen.handleOffline, { signal });
    window.addEventListener('online', screen.handleOnline, { signal });
    return () => end.abort();
  }, [screen]);

  async function disconnect(): Promise<void> {
    // Own hardware is revoked, other computers are put to sleep. onClose runs only if that call
    // succeeded; after a failure the view stays open and shows the store's error.
    const end = isOwn ? revokeComputer : putToSleep;
    if (await screen.releaseAndRun(() => end(computer))) onClose();
  }

  return (
    <div className="t21-live" data-t21-live="" data-t21-phase={phase}>
      <ComputerScreenBar
        screen={screen}
        computer={isHelped ? { ...computer, screenMode: 'BOT_ACTIVE' } : computer}
        onDisconnect={disconnect}
      />
      {isControlled && (
        <p className="t21-live__note">
          {isOwn
            ? t('Отсюда бот не ставится на паузу: он продолжает работать.')
            : t('Ты управляешь — бот на паузе')}
        </p>
      )}
      <ComputerScreenStage screen={screen} computer={computer} targetRef={targetRef} />
      {isControlled && !isOwn && (
        <small>{t('Пока ты управляешь, бот ждёт и ничего не нажимает.')}</small>
      )}
      {isFrameMode && <small>{t('Экран обновляется реже — сеть медленная')}</small>}
      {handoverId && (
        <Screen
          name="HandoverBar"
          // Shows nothing while it loads.
          as="window"
          props={{
            computerId: computer.computerId,
            handoverId,
            onResumed: () => setHelped(true),
          }}
        />
      )}
      <div className="t21-bar__buttons">
        {phase === 'paused' ? (
          <Button size="sm" onClick={screen.resume}>
            {t('Продолжить')}
          </Button>
        ) : (
          <Button size="sm" disabled={isBusy} onClick={screen.pause}>
            {t('r20a.pause')}
          </Button>
        )}
        <Button size="sm" onClick={onAudit}>
          {t('Что делал бот')}
        </Button>
      </div>
      {error && <p role="alert">{error}</p>}
      <RecentSteps computer={computer} />
    </div>
  );
}
