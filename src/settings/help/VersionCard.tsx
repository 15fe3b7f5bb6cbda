import { Check, Copy } from 'lucide-react';
import { useState } from 'react';
import { useCopy } from '../../content/useCopy';
import { useI18n } from '../../i18n/I18nProvider';
import { isDesktopShell } from '../../shell/device/probe';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { readVersionInfo, versionDetailsLine, versionLine } from './version';
import './VersionCard.css';

const COPIED_MS = 2400;

/** What runs here, in one line, and the longer line that support asks for. */
export function VersionCard({ variant = 'footer' }: { variant?: 'card' | 'footer' }) {
  const { t } = useI18n();
  const { reports } = useWorkspace();
  const fields = useStore(reports, (state) => state.updates?.status) ?? {};
  const [isDesktop] = useState(() => isDesktopShell());
  const { isCopied, copy } = useCopy(COPIED_MS);
  const [isManual, setIsManual] = useState(false);
  const info = readVersionInfo(fields);
  const details = versionDetailsLine(fields, isDesktop);
  return (
    <div
      className={`version83 version83--${variant}`}
      data-version83={variant}
      data-version-source={info.source}
      data-version-platform={isDesktop ? 'desktop' : 'web'}
    >
      <span>{versionLine(info)}</span>
      <Button
        size="sm"
        variant="ghost"
        data-version-copy={isManual ? 'manual' : isCopied ? 'copied' : 'idle'}
        aria-label={isCopied ? t('Скопировано') : `${t('Скопировать версию')}: ${details}`}
        onClick={async () => setIsManual(!(await copy(details)))}
      >
        {isCopied ? <Check size={14} aria-hidden="true" /> : <Copy size={14} aria-hidden="true" />}
        {isCopied ? t('Скопировано') : t('Скопировать версию')}
      </Button>
      <span className="visually-hidden" aria-live="polite">
        {isCopied && t('Версия скопирована: {value0}', { value0: details })}
      </span>
      {isManual && (
        <p role="alert">
          {t('Не удалось скопировать. Выделите строку и нажмите ⌘C / Ctrl+C.')}
          <input
            className="text-input"
            readOnly
            aria-label={t('Строка версии')}
            value={details}
            ref={(field) => field?.select()}
            onFocus={({ target }) => target.select()}
          />
        </p>
      )}
    </div>
  );
}
