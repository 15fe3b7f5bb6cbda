/*
 * Chooses between a link and a disabled button, depending on whether the update status has a
 * download address. The wording and color are the same in both forms.
 */
import type { UpdateStatus } from '../../engine/records/updates';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

interface UpdateButtonProps {
  status: UpdateStatus;
  /** Marks the update as urgent. */
  now?: boolean;
}

/** Links to the installer. Without a download link the button is disabled. */
export function UpdateButton({ status, now = false }: UpdateButtonProps) {
  const { t } = useI18n();
  const { downloadUrl, phase } = status;
  // `now` overrides the phase: a ready update normally says "Обновить", but with `now` it says
  // "Обновить сейчас" in the danger style.
  const later = phase === 'ready' ? t('Обновить') : t('Скачать обновление');
  const label = now ? t('Обновить сейчас') : later;
  const variant = now ? 'danger' : 'primary';
  return downloadUrl ? (
    <a
      className={`button button--${variant} button--md`}
      href={downloadUrl}
      target="_blank"
      rel="noopener noreferrer"
    >
      {label}
    </a>
  ) : (
    <Button
      variant={variant}
      disabled
      title={t('Ссылка на установщик появится после проверки политики обновления.')}
    >
      {label}
    </Button>
  );
}
