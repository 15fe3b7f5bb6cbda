/*
 * Collects a code from three sources, the camera, a photo and the text field, and passes them all
 * through handleCode, which classifies the text. A sign-in code of a computer goes to the parent
 * through onToken, which replaces this view with the confirmation. A link to a pairing page
 * becomes the target, which is shown briefly and then opened. Everything else sets a problem,
 * whose text appears above the inputs while the user can try again.
 */
import { type ChangeEvent, type FormEvent, useEffect, useRef, useState } from 'react';
import { engineLocation } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { isReachableByOthers } from '../devices/pairingCodeLink';
import { classifyScannedQr, openPairPageFromQr, type ScanProblem } from '../pairing/pairingLinks';
import { decodeQrImage } from './decodeQr';
import { type CameraState, useQrCamera } from './useQrCamera';
import './ScanView.css';

const notFound = 'QR-код не распознан. Наведите камеру ещё раз или введите код вручную.';

/**
 * The Record type makes the compiler demand a text for each ScanProblem. The photo key is this
 * view's own, for pictures in which no code was found.
 */
const QR_SCAN_ERRORS: Record<ScanProblem | 'photo', string> = {
  'pair-code':
    'Этот QR-код нужен для входа на новом устройстве, а не для авторизации компьютера. На компьютере нажмите «Войти с телефона» — появится QR-код для входа.',
  photo: notFound,
  empty: notFound,
  scheme:
    'Этот QR-код не от Tolva — ссылка отклонена. Нужен адрес Tolva, ваш Mac в той же Wi-Fi или tolva://pair.',
  host: 'Этот QR-код не от Tolva: адрес не похож ни на облако Tolva, ни на ваш компьютер в сети Tailscale, ни на Mac в той же Wi-Fi.',
  userinfo: 'Ссылка отклонена: в ней спрятаны логин или пароль.',
  port: 'Ссылка отклонена: нестандартный порт.',
  path: 'Ссылка отклонена: это не страница подключения Tolva.',
  code: 'В QR-коде нет кода подключения.',
};

const QR_GO_DELAY_MS = 450;
/**
 * Limits only the text field. Text from the camera or a photo goes to handleCode directly.
 */
const MANUAL_CODE_LENGTH = 256;

/**
 * Camera states without an entry show no text.
 */
const cameraTexts: Partial<Record<CameraState, string>> = {
  denied: 'Доступ к камере закрыт. Введите код вручную или выберите фото QR-кода.',
  unavailable: 'Камера недоступна. Введите код вручную или выберите фото QR-кода.',
};

interface ScanViewProps {
  /**
   * The parent owns the typed text, because this view is unmounted while the confirmation is open.
   */
  typed: string;
  onType: (text: string) => void;
  onToken: (token: string) => void;
  onClose: () => void;
}

/** Reads the code of a computer from the camera, a photo or the keyboard. */
export function ScanView({ typed, onType, onToken, onClose }: ScanViewProps) {
  const { t } = useI18n();
  const [problem, setProblem] = useState<ScanProblem | 'photo' | null>(null);
  const [target, setTarget] = useState<{ url: string; origin: string } | null>(null);
  const { origin } = engineLocation();
  const photoInput = useRef<HTMLInputElement>(null);

  const handleCode = (text: string) => {
    // While the page is about to open a target, further codes are ignored. If opening has failed,
    // the target is still set but so is a problem, and a new code from a photo or the keyboard is
    // accepted again.
    if (target && !problem) return;
    const scanned = classifyScannedQr(text, origin);
    // An accepted code also clears the message of an earlier rejected one.
    setProblem(scanned.ok ? null : scanned.reason);
    if (!scanned.ok) return;
    if (scanned.type === 'approve-qr') onToken(scanned.token);
    else setTarget({ url: scanned.url, origin: scanned.origin });
  };
  // The camera is wanted only until there is a target. A rejected code leaves the target null, so
  // scanning goes on.
  const { video, camera, reader } = useQrCamera(target === null, handleCode);

  // Shows the target address for a moment before the page opens it.
  useEffect(() => {
    if (!target) return;
    // A falsy result means that the page was not opened, and the user sees the host error instead
    // of an endless spinner.
    const leave = () => !openPairPageFromQr(target.url) && setProblem('host');
    const timer = setTimeout(leave, QR_GO_DELAY_MS);
    // Closing the dialog within the 450 ms cancels the opening. A newly accepted link is a new
    // object, so it restarts the delay even if its address is the same.
    return () => clearTimeout(timer);
  }, [target]);

  const readPhoto = async ({ target: input }: ChangeEvent<HTMLInputElement>) => {
    // The photo has to be taken out before the reset below, which also empties the input's file
    // list. When the user cancels the file picker, there is no photo and the current message
    // stays.
    const [photo] = input.files ?? [];
    // Without this reset, choosing the same photo again would do nothing.
    input.value = '';
    if (!photo) return;
    setProblem(null);
    // A file that cannot be decoded is treated like a picture without a code: both end in the
    // photo message.
    const text = await decodeQrImage(photo).catch(() => null);
    // React clears the ref on unmounting. Without this check, a photo that is decoded after the
    // dialog was closed could still hand over its token.
    if (!photoInput.current) return;
    if (text) handleCode(text);
    else setProblem('photo');
  };

  const parsedInput = classifyScannedQr(typed, origin);
  // A pairing code is the one rejected kind that can be sent, because handleCode then explains
  // that it belongs to the opposite direction. For other rejected input, including an empty field,
  // the button stays disabled.
  const canSend = parsedInput.ok || parsedInput.reason === 'pair-code';
  const send = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would reload the page.
    event.preventDefault();
    if (canSend) handleCode(typed);
  };

  // In the other camera states the video element is not rendered, and the photo and the text field
  // remain.
  const isCameraActive = camera === 'starting' || camera === 'on';
  const cameraText = cameraTexts[camera];
  return (
    <AppModal title={t('Авторизовать свой компьютер')} onClose={onClose}>
      <div className="qr-scan-r13" data-qr-scan-r13="" data-camera-r13={camera}>
        <p>
          {isReachableByOthers(origin)
            ? t('На компьютере откройте {value0} и нажмите «Войти с телефона (QR)».', {
                value0: origin,
              })
            : t('На компьютере откройте Tolva и нажмите «Войти с телефона (QR)».')}
        </p>
        {isCameraActive && !target && (
          <div className="qr-scan-r13__camera">
            <video ref={video} muted playsInline autoPlay aria-label={t('Камера для QR-кода')} />
            {camera === 'starting' && (
              <p role="status">
                <Spinner />
                {t('Включаем камеру…')}
              </p>
            )}
            {camera === 'on' && <span hidden data-qr-decoder-r15={reader} />}
          </div>
        )}
        {target && !problem && (
          <p role="status" data-qr-leaving-r15={target.origin}>
            <Spinner />
            {t('Открываем ваш Mac…')}
          </p>
        )}
        {cameraText && <p>{t(cameraText)}</p>}
        {problem && (
          <FormError data-qr-reject-r13={problem}>{t(QR_SCAN_ERRORS[problem])}</FormError>
        )}
        <input ref={photoInput} type="file" accept="image/*" hidden onChange={readPhoto} />
        <Button onClick={() => photoInput.current?.click()}>{t('Выбрать фото QR-кода')}</Button>
        <form onSubmit={send}>
          <TextField
            label={t('Или введите код входа с экрана компьютера')}
            placeholder={t('Код с экрана компьютера')}
            autoComplete="off"
            autoCapitalize="none"
            autoCorrect="off"
            spellCheck={false}
            maxLength={MANUAL_CODE_LENGTH}
            value={typed}
            onChange={(event) => onType(event.target.value)}
          />
          <Button variant="primary" type="submit" disabled={!canSend}>
            {t('Подключить')}
          </Button>
        </form>
        <p className="qr-scan-r13__note">
          {t(
            'Tolva открывает из QR-кода только страницу подключения Tolva (/pair) — другие ссылки не открываются.',
          )}
        </p>
      </div>
    </AppModal>
  );
}
