import { ArrowLeft } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useBack } from '../../shell/kit/useBack';
import { type BackOverride, SettingsBackContext } from './backOverride';
import './PhoneScreen.css';

interface PhoneScreenProps {
  id: string;
  title: string;
  onBack: () => void;
  dataAttributes?: Record<`data-${string}`, string>;
  /**
   * `hasDetail` is true while a page on this screen shows a detail view. Only that page should be
   * rendered then.
   */
  children: (hasDetail: boolean) => ReactNode;
}

/** A screen of the phone settings, with a title and a Back button. */
export function PhoneScreen({ id, title, onBack, dataAttributes, children }: PhoneScreenProps) {
  const { t } = useI18n();
  const [override, setOverride] = useState<BackOverride | null>(null);
  useBack(onBack);
  useBack(override?.onBack ?? null);
  return (
    <div className="phone-settings__screen" data-settings-r13-screen={id} {...dataAttributes}>
      <header className="phone-settings__head" data-settings-r13-head="">
        <button type="button" data-settings-r13-back="" onClick={override?.onBack ?? onBack}>
          <ArrowLeft aria-hidden="true" />
          {t('Назад')}
        </button>
        <strong data-settings-r13-title="">{override?.title ?? title}</strong>
        <span />
      </header>
      <SettingsBackContext value={setOverride}>{children(override !== null)}</SettingsBackContext>
    </div>
  );
}
