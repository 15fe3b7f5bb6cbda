/*
 * Shows the version line and a button that copies a longer details line. Both are derived from the
 * update status in the workspace's `reports` store, so they follow it when it changes. The copy
 * method decides what comes next: a brief confirmation, or a field from which the user copies by
 * hand.
 */
import { Check, Copy } from 'lucide-react';
import { useState } from 'react';
import { copyWithMethod } from '../../content/clipboard';
import { useI18n } from '../../i18n/I18nProvider';
import { isDesktopShell } from '../../shell/device/probe';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useTransientValue } from '../../shell/kit/useTransientValue';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { readVersionInfo, versionDetailsLine, versionLine } from './version';
import './VersionCard.css';

/**
 * The confirmation lasts 2.4 seconds.
 */
const COPIED_MS = 2400;

/** Shows the version, and copies the details that support asks for. */
export function VersionCard({ variant = 'footer' }: { variant?: 'card' | 'footer' }) {
  const { t } = useI18n();
  const { reports } = useWorkspace();
  // Without an update status the fields are an empty object, so the version helpers still receive
  // one.
  const fields = useStore(reports, (state) => state.updates?.status) ?? {};
  // The initialiser runs once per mount, so the shell is not probed again on each render.
  const [isDesktop] = useState(() => isDesktopShell());
  const [isCopied, showCopied] = useTransientValue<true>(COPIED_MS);
  const [method, setMethod] = useState<Awaited<ReturnType<typeof copyWithMethod>>>();
  const isManual = method === 'manual';
  const info = readVersionInfo(fields);
  // The same string goes to the clipboard, the button's label, the announcement and the manual
  // field, so they cannot disagree.
  const details = versionDetailsLine(fields, isDesktop);
  const copy = async () => {
    const used = await copyWithMethod(details);
    setMethod(used);
    // A manual result means that nothing was copied, so no confirmation appears. A later
    // successful copy replaces `method` and removes the field.
    if (used !== 'manual') showCopied(true);
  };
  // In the copy state, `manual` outranks `copied`, even if an earlier confirmation is still
  // running. The inline `ref` runs again on each render, which selects the line as soon as the
  // field appears.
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
        data-version-copy-method={method}
        aria-label={isCopied ? t('Скопировано') : `${t('Скопировать версию')}: ${details}`}
        onClick={copy}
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
