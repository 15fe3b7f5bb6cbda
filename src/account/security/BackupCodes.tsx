/*
 * Lists the backup codes it is given and copies them all at once. The codes come from the parent
 * and are not stored here.
 */
import { Copy } from 'lucide-react';
import { useCopy } from '../../content/useCopy';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

/** The codes that replace a lost authenticator app. They are shown only once. */
export function BackupCodes({ codes }: { codes: string[] }) {
  const { t } = useI18n();
  // The codes are copied one per line, as in the list. Each also serves as the React key of its
  // row, so they must differ from one another.
  const { isCopied, copy } = useCopy();
  return (
    <div className="passkeys496__backup" data-totp-backup-codes="">
      <h4>{t('Резервные коды')}</h4>
      <p>
        {t(
          'Если приложение потеряется, каждый из них один раз заменит его код. Больше они не покажутся.',
        )}
      </p>
      <ul>
        {codes.map((code) => (
          <li key={code}>
            <code>{code}</code>
          </li>
        ))}
      </ul>
      <Button size="sm" onClick={() => copy(codes.join('\n'))}>
        <Copy size={15} aria-hidden="true" />
        {isCopied ? t('Скопировано') : t('Копировать')}
      </Button>
    </div>
  );
}
