import { useEffect, useRef, useState } from 'react';
import type { InviteTarget } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { describeInviteTarget } from '../../shell/device/inviteLabels';
import { Button } from '../../shell/kit/Button';
import { TextField } from '../../shell/kit/TextField';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { SharingNotice } from '../SharingNotice';
import { useAccessPolling } from '../useAccessPolling';
import { type ActivationClaim, isCodeTooLong, parseAccessCode, reuseClaim } from './accessCode';
import {
  type ActivationFailure,
  activateAccessCode,
  type CodeActivation,
  CodeActivationError,
  previewRoomLink,
  type RoomPreview,
} from './activateCode';
import { BotInitials } from './BotInitials';
import type { CatalogBot } from './botCatalog';
import { catalogTaglineText } from './catalogTaglineText';
import { isInvitation } from './isInvitation';
import { catalogGeneration } from './loadBotCatalog';
import './PrivateBotsGate.css';

interface ActivateCodeFormProps {
  bot: CatalogBot | null;
  initialCode: string;
  /** Resolves when the bot has been opened. */
  onActivated: (activation: CodeActivation) => Promise<void>;
  /**
   * Called if the code belongs to an invitation. The invitation dialog shows its contents before
   * the user accepts it.
   */
  onInvitation: (code: string) => void;
  /**
   * Called if the code is invalid or another person's, or if the user was removed from the room
   * that it opens.
   */
  onRefused: (code: string) => void;
}

interface Failure {
  kind: ActivationFailure | 'empty';
  /** The time at which the next attempt is allowed. Set after too many attempts. */
  until?: number;
  /** The link of a room that the user was removed from. */
  closed?: string;
  /** The masked e-mail address of the person whom the link is for. */
  address?: string;
  /** True if the opened link could not be looked up, and nothing has been activated. */
  isLookup?: boolean;
}

/** Counts down the seconds until a point in time. */
function useSecondsUntil(until = 0): number {
  const [now, setNow] = useState(Date.now);
  const isWaiting = until > now;
  useEffect(() => {
    if (!until) return;
    setNow(Date.now());
    if (!isWaiting) return;
    const timer = window.setInterval(() => setNow(Date.now()), 500);
    return () => window.clearInterval(timer);
  }, [until, isWaiting]);
  return Math.max(0, Math.ceil((until - now) / 1000));
}

export function ActivateCodeForm({
  bot,
  initialCode,
  onActivated,
  onInvitation,
  onRefused,
}: ActivateCodeFormProps) {
  const { t } = useI18n();
  const [input, setInput] = useState(initialCode);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<Failure | null>(null);
  const claim = useRef<ActivationClaim | null>(null);
  const seconds = useSecondsUntil(failure?.until);
  /** What the opened link leads to. */
  const [room, setRoom] = useState<InviteTarget | null>(null);
  const [isLookingUp, setIsLookingUp] = useState(parseAccessCode(initialCode).kind === 'room');
  // Nobody joins by a click or a key that was meant for the page before.
  const isNew = useJustChanged(room);
  const isBlocked = isBusy || isLookingUp || seconds > 0;

  const removedRoomLink = failure?.closed ?? null;

  const showFailure = (error: unknown, code: string, isLookup = false) => {
    const { kind, retryAfterSec, address } =
      error instanceof CodeActivationError ? error : new CodeActivationError('server');
    // After an attempt with an unknown result, the next one sends the same id, so that the
    // engine does not activate the code twice.
    if (kind !== 'network' && kind !== 'server') claim.current = null;
    // Clears the field, so that the user can paste a new link to the room.
    if (kind === 'removed') setInput('');
    if (['removed', 'invalid', 'address'].includes(kind)) onRefused(code);
    const until = kind === 'rate' && { until: Date.now() + retryAfterSec * 1000 };
    setFailure({ kind, address, isLookup, ...until, ...(kind === 'removed' && { closed: code }) });
  };

  const submit = async () => {
    if (isBlocked || isNew) return;
    const { code, kind: kindOfCode } = parseAccessCode(input);
    if (!code || isCodeTooLong(code)) {
      return setFailure({ kind: input.trim() ? 'invalid' : 'empty' });
    }
    const generation = catalogGeneration();
    claim.current = reuseClaim(claim.current, code, bot?.catalogBotId);
    setIsBusy(true);
    setFailure(null);
    try {
      if (!bot && kindOfCode !== 'room' && (await isInvitation(code))) return onInvitation(code);
      const activation = await activateAccessCode(claim.current);
      claim.current = null;
      if (generation === catalogGeneration()) await onActivated(activation);
    } catch (error) {
      showFailure(error, code);
    } finally {
      setIsBusy(false);
    }
  };

  /** Lets members in. Others see what they are invited to, and join with the button. */
  const showRoom = async ({ activation, target }: RoomPreview) => {
    if (activation) return onActivated(activation);
    setRoom(target);
  };

  const lookUpRoom = async () => {
    const { code } = parseAccessCode(initialCode);
    const generation = catalogGeneration();
    setIsLookingUp(true);
    setFailure(null);
    try {
      const preview = await previewRoomLink(code);
      if (generation === catalogGeneration()) await showRoom(preview);
    } catch (error) {
      showFailure(error, code, true);
    } finally {
      setIsLookingUp(false);
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once, when the form opens
  useEffect(() => {
    if (isLookingUp) void lookUpRoom();
  }, []);

  // The owner may let the user in again while this message is shown.
  useAccessPolling(removedRoomLink, previewRoomLink, showRoom);

  const failureText = ({ kind, address = '' }: Failure) => {
    if (kind === 'address') {
      return t(
        'Эта ссылка для адреса {value0}. Войдите с ним или попросите у владельца комнаты свою ссылку.',
        { value0: address },
      );
    }
    if (kind !== 'rate') return t(`r20c.err_${kind}`);
    if (seconds === 0) return t('r20c.err_rate_done');
    return t('r20c.err_rate', { value0: t('r20c.seconds', { value0: seconds }) });
  };
  const isInvited = room !== null && input === initialCode;
  const canRetry = failure?.kind === 'network' || failure?.kind === 'server';
  const hasWaitEnded = failure?.kind === 'rate' && seconds === 0;
  return (
    <form
      className="redeem__form"
      noValidate
      data-new={isNew}
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      {bot && (
        <div className="redeem__bot">
          <BotInitials title={bot.title} />
          <strong>{bot.title}</strong>
          <p>{catalogTaglineText(bot)}</p>
        </div>
      )}
      {isInvited ? <strong>{describeInviteTarget('room', room)}</strong> : <p>{t('r20c.lead')}</p>}
      <TextField
        label={t('r20c.label')}
        hint={t('r20c.kinds')}
        value={input}
        maxLength={512}
        placeholder={t('r20c.placeholder')}
        autoCapitalize="none"
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="go"
        aria-invalid={['empty', 'invalid', 'removed', 'address'].includes(failure?.kind ?? '')}
        data-r20c-code-input=""
        data-r18-autofocus=""
        onChange={(event) => {
          setInput(event.target.value);
          if (failure?.kind !== 'rate') setFailure(null);
        }}
      />
      {failure && (
        <SharingNotice tone={hasWaitEnded ? 'info' : 'error'}>
          <p data-r20c-error={failure.kind}>{failureText(failure)}</p>
          {canRetry && (
            <Button size="sm" data-r20c-retry="" onClick={failure.isLookup ? lookUpRoom : submit}>
              {t('r20c.retry')}
            </Button>
          )}
        </SharingNotice>
      )}
      <Button
        type="submit"
        variant="primary"
        data-r20c-activate=""
        disabled={isBlocked || !input.trim()}
      >
        {t(isBusy ? 'r20c.activating' : 'r20c.activate')}
      </Button>
    </form>
  );
}
