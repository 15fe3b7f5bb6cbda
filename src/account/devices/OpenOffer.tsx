/*
 * Shows an open pairing code with its QR code, link and expiry time, and follows what becomes of
 * it. The outcome is worked out here by comparing the engine's device list with the ids known when
 * the offer was made, and by a local timer. Creating and revoking the code are left to the parent.
 * Copying is handled here, and a refusal is both reported to the parent and answered with a field
 * for copying by hand.
 */
import { CircleCheck, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useCopy } from '../../content/useCopy';
import { PAIRING_CODE_TTL_MS } from '../../engine/pairingCode';
import type { PairingCode } from '../../engine/records/workspaceTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { CopyWord } from '../../shell/kit/CopyWord';
import { IconButton } from '../../shell/kit/IconButton';
import { LinkField } from '../../shell/kit/LinkField';
import { reveal } from '../../shell/kit/reveal';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { QrCode } from '../qr/QrCode';

export interface Offer {
  code: PairingCode;
  /**
   * Null when there is no link to offer. The QR code and the copy button are then left out, and
   * the instructions name no address.
   */
  link: string | null;
  /**
   * Affects only the wording and a data attribute here.
   */
  isAdmin: boolean;
  /** The devices that were there before it. */
  knownIds: string[];
}

/**
 * Keys for t(), one for each outcome that useOutcome can return.
 */
const outcomeTexts = {
  waiting: 'Ждём телефон…',
  arrived: 'Телефон подключился',
  expired: 'Код больше не действует. Запросите новый.',
};

interface OpenOfferProps {
  offer: Offer;
  isBusy: boolean;
  onRevoke: () => void;
  onProblem: (text: string) => void;
}

/** What became of the code. It works once and not for long, whatever happens to the device later. */
function useOutcome({ knownIds }: Offer): 'waiting' | 'arrived' | 'expired' {
  const { engine } = useWorkspace();
  const [isExpired, setExpired] = useState(false);
  const [hasCome, setCome] = useState(false);
  // Any id outside the known ones counts as the new phone: with 'a' known and 'a' and 'b' in the
  // list, the result is true.
  const isThere = useStore(engine, ({ devices }) =>
    devices.some(({ id }) => !knownIds.includes(id)),
  );
  // Remembers the arrival, so removing the device later does not turn the outcome back to waiting.
  // Setting state during render is allowed here because the hasCome check stops it after one pass.
  if (isThere && !hasCome) setCome(true);
  useEffect(() => {
    // Not by the time of day, which may differ from that of the engine.
    const timer = setTimeout(() => setExpired(true), PAIRING_CODE_TTL_MS);
    // The timer starts on mount and the effect has no dependencies, so another offer needs a fresh
    // mount to get its full time. The cleanup stops the timer when the code is closed early.
    return () => clearTimeout(timer);
  }, []);
  // Arrival is tested first, so a phone that came in time still reads as connected after the timer
  // has run out.
  if (hasCome) return 'arrived';
  return isExpired ? 'expired' : 'waiting';
}

/** The code, as long as it is open, and whether the new device has come. */
export function OpenOffer({ offer, isBusy, onRevoke, onProblem }: OpenOfferProps) {
  const { t } = useI18n();
  const { isCopied, copy } = useCopy();
  // Set by a failed copy and cleared by the next successful one, so the field for manual copying
  // goes away again.
  const [isRefused, setRefused] = useState(false);
  const { code, link, isAdmin } = offer;
  const outcome = useOutcome(offer);
  const copyLink = async (text: string) => {
    const isDone = await copy(text);
    setRefused(!isDone);
    if (!isDone) onProblem(t('Не удалось скопировать — выделите ссылку вручную'));
  };
  // Both the cross and the lower button call onRevoke in each outcome; only the lower button's
  // text changes once the code is no longer waiting. A link must be absolute, because new URL
  // throws on a relative one and the render would fail.
  return (
    <div
      ref={reveal}
      className="devices__offer"
      data-pair-offer566=""
      data-pair-scope566={isAdmin ? 'admin' : 'client'}
    >
      <header>
        <span>
          <strong>{t('Отсканируйте или введите код')}</strong>
          <small>
            {t('Действует до {value0}', { value0: formatDateTime(code.expiresAt) ?? '—' })}
          </small>
        </span>
        <IconButton label={t('Закрыть и отозвать код')} disabled={isBusy} onClick={onRevoke}>
          <X />
        </IconButton>
      </header>
      <div className="devices__way-in">
        {link && (
          <div data-pair-qr589={link}>
            <QrCode text={link} title={t('QR-код для телефона')} size={184} color="#111111" />
          </div>
        )}
        <div>
          <p>
            {link
              ? t(
                  'Без камеры: откройте на другом устройстве {value0} и введите код. Никому его не передавайте.',
                  { value0: new URL(link).origin },
                )
              : t(
                  'На другом устройстве откройте Tolva и выберите подключение по коду. Никому не передавайте код.',
                )}
          </p>
          <output className="devices__code">{code.code}</output>
          <p className="devices__waiting" role="status" data-pair-waiting-r17={outcome}>
            {outcome === 'waiting' && <Spinner />}
            {outcome === 'arrived' && <CircleCheck aria-hidden="true" />}
            {t(outcomeTexts[outcome])}
          </p>
          <p>
            {isAdmin
              ? t('Полный доступ (admin): подписки, боты и настройки.')
              : t('Только чат и подтверждения.')}
          </p>
        </div>
      </div>
      {link && isRefused && <LinkField url={link} />}
      <div className="settings-card__actions">
        {link && (
          <Button size="sm" onClick={() => copyLink(link)}>
            <CopyWord isCopied={isCopied}>{t('Копировать ссылку')}</CopyWord>
          </Button>
        )}
        <Button size="sm" variant="ghost" disabled={isBusy} onClick={onRevoke}>
          {outcome === 'waiting' ? t('Отозвать код') : t('Закрыть код')}
        </Button>
      </div>
    </div>
  );
}
