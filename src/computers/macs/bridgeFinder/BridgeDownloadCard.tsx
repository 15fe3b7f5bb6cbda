/*
 * Offers the bridge app as a .pkg link, with a Terminal command and a .dmg link folded away below
 * it. All three come from one findInstallers call, so they appear or disappear together.
 */
import { Download } from 'lucide-react';
import { useCopy } from '../../../content/useCopy';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { BridgeLink } from './BridgeLink';
import type { BridgeVersionInfo } from './bridgeVersion';
import { findInstallers } from './installers';
import './finder.css';

/**
 * A separate component, so that a change of the copied state renders only this button again and
 * not the whole card.
 */
function CopyInstallCommand({ command }: { command: string }) {
  const { t } = useI18n();
  // The label follows isCopied and not the click itself. If the clipboard refuses the text, the
  // button keeps its normal label and the user can try again.
  const { isCopied, copy } = useCopy();
  return (
    <Button
      size="sm"
      aria-label={t('Скопировать команду для Terminal')}
      data-bridge-copy-r17c={isCopied ? 'done' : 'idle'}
      onClick={() => copy(command)}
    >
      {isCopied ? t('Скопировано ✓') : t('Копировать')}
    </Button>
  );
}

/** Download links for the bridge app. Renders nothing if there are no installers. */
export function BridgeDownloadCard({ latest }: { latest: BridgeVersionInfo | null }) {
  const { t } = useI18n();
  // The argument may be null and installers can still be found, so the card must not return early
  // just because latest is missing.
  const installers = findInstallers(latest);
  if (!installers) return null;
  return (
    <div className="bridge-r17c">
      <BridgeLink href={installers.pkg} variant="primary">
        <Download aria-hidden="true" />
        {t('Скачать Tolva Bridge для Mac')}
      </BridgeLink>
      <p>{t('~1 МБ · установщик для Mac (сам поставит в Программы и откроет), без терминала')}</p>
      <details className="bridge-r17d">
        <summary>{t('Или запустить через Terminal (1 строка)')}</summary>
        <div className="bridge-r17d__command">
          <code translate="no">{installers.command}</code>
          <CopyInstallCommand command={installers.command} />
        </div>
        <BridgeLink href={installers.dmg} variant="quiet">
          {t('Или скачать образ .dmg')}
        </BridgeLink>
      </details>
    </div>
  );
}
