import type { ReactNode } from 'react';
import { emitPageEvent } from '../engine/pageEvents';
import { useI18n } from '../i18n/I18nProvider';
import { Button } from '../shell/kit/Button';
import type { SharingErrorInfo } from './sharingErrors';
import './SharingNotice.css';

interface SharingNoticeProps {
  children: ReactNode;
  tone?: 'info' | 'error';
  testId?: string;
}

export function SharingNotice({ children, tone = 'info', testId = tone }: SharingNoticeProps) {
  return (
    <div
      className={`r19-notice r19-notice--${tone}`}
      role={tone === 'error' ? 'alert' : 'status'}
      data-r19-notice={testId}
    >
      {children}
    </div>
  );
}

interface SharingErrorNoticeProps {
  info: SharingErrorInfo;
  /** Clears the code field, so that the user can enter another code. */
  onTryOther: () => void;
  onRetry: () => void;
  onClose: () => void;
  cooling: boolean;
}

/** An error message with a button for what the user can do about it. */
export function SharingErrorNotice({
  info,
  onTryOther,
  onRetry,
  onClose,
  cooling,
}: SharingErrorNoticeProps) {
  const { t } = useI18n();
  const { action } = info;
  // Opens the showcase if the invite has no places left. The user can choose another bot there or
  // enter another code.
  const explore = () => {
    onClose();
    emitPageEvent('tolva:r19', { view: 'explore' });
  };
  return (
    <SharingNotice tone="error" testId={info.code}>
      <p>{info.text}</p>
      {action === 'try_other' && (
        <Button size="sm" onClick={onTryOther}>
          {t('Ввести другой код')}
        </Button>
      )}
      {action === 'request_new' && (
        <Button size="sm" onClick={onTryOther}>
          {t('Запросить новый код')}
        </Button>
      )}
      {action === 'request_access' && (
        <Button size="sm" onClick={explore}>
          {t('Запросить доступ')}
        </Button>
      )}
      {action === 'close' && (
        <Button size="sm" onClick={onClose}>
          {t('mv4.back')}
        </Button>
      )}
      {(action === 'retry' || action === 'cooldown') && (
        <Button size="sm" disabled={cooling} data-r19-retry="" onClick={onRetry}>
          {t('Повторить')}
        </Button>
      )}
    </SharingNotice>
  );
}
