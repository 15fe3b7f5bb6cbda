/*
 * Decides which of two report modals is on screen, if either. A page event opens the plain bug
 * form, and a fetch of pending crashes can supply a crash for the other form. The bug form is
 * checked first, so a crash found meanwhile stays in state and appears after that form is closed.
 */
import { useEffect, useRef, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { ReportForm } from './ReportForm';
import type { PendingCrash } from './reportPayload';
import { dismissCrash, fetchPendingCrashes } from './reports';

/**
 * Opens the bug report form. After a crash of Tolva, it also asks once whether to report the
 * crash.
 */
export function BugReportHost({ enabled = true }: { enabled?: boolean }) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const [crash, setCrash] = useState<PendingCrash | null>(null);
  // Set only when an answer arrives for a live effect. If `enabled` turns off during the fetch,
  // the answer is dropped and the next enabling asks again.
  const hasCheckedCrashes = useRef(false);
  useEffect(() => onPageEvent('tolva:report-bug', () => setIsOpen(true)), []);

  useEffect(() => {
    if (!enabled || hasCheckedCrashes.current) return;
    let isCurrent = true;
    // An empty list leaves `newest` undefined, and no crash form opens.
    void fetchPendingCrashes().then(([newest]) => {
      if (!isCurrent) return;
      hasCheckedCrashes.current = true;
      if (newest) setCrash(newest);
    });
    return () => {
      isCurrent = false;
    };
  }, [enabled]);

  if (isOpen) {
    const close = () => setIsOpen(false);
    return (
      <AppModal
        title={t('Сообщить об ошибке')}
        eyebrow={t('Поддержка')}
        className="decision460-modal report831-modal"
        onClose={close}
      >
        <ReportForm crash={null} onClose={close} />
      </AppModal>
    );
  }
  if (!crash) return null;
  const closeCrashForm = () => setCrash(null);
  // Closing the modal counts as declining, so the crash is dismissed without waiting for the call.
  // The form receives `closeCrashForm` instead because it dismisses the crash itself on cancel.
  const dismiss = () => {
    void dismissCrash(crash.crashId);
    closeCrashForm();
  };
  return (
    <AppModal
      title={t('Tolva неожиданно закрылся')}
      eyebrow={t('Поддержка')}
      className="decision460-modal report831-modal report831-modal--crash"
      onClose={dismiss}
    >
      <ReportForm crash={crash} onClose={closeCrashForm} />
    </AppModal>
  );
}
