import { type LucideIcon, Maximize2, PanelRightOpen } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { useMobileV4 } from '../../shell/device/useMobileV4';

/** How the way into the panel is called, which covers the chat where there is no room beside it. */
export function useLargeView(): { Icon: LucideIcon; label: string } {
  const { t } = useI18n();
  return useMobileV4()
    ? { Icon: Maximize2, label: t('Показать крупно') }
    : { Icon: PanelRightOpen, label: t('Открыть справа') };
}
