/*
 * Fills the place of the picture with a title, an icon and, where useful, an explanation or a
 * retry button. Everything shown is derived from the stream state, and `StageMessage` supplies the
 * bare layout, which other code can import as well.
 */
import { Globe } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { hasEnded, isWaiting } from './browserState';
import { browserPhaseText } from './phaseText';
import type { BrowserStream } from './useBrowserStream';
import './PhaseNote.css';

/**
 * `children` go below the title; the caller decides what they are.
 */
interface StageMessageProps {
  icon: ReactNode;
  title: string;
  children?: ReactNode;
}

export function StageMessage({ icon, title, children }: StageMessageProps) {
  return (
    <div className="stage-words">
      {icon}
      <strong>{title}</strong>
      {children}
    </div>
  );
}

/** Explains why there is no live picture. Covers the last picture if there is one. */
export function PhaseNote({ stream }: { stream: BrowserStream }) {
  const { t } = useI18n();
  // Used for the hint about an unopened browser, which gives way to a notice when one is shown
  // here.
  const phase = useStore(stream.state, (state) => state.phase);
  // If there is a picture, the notice is shown below it instead.
  const notice = useStore(stream.state, ({ frame, notice }) => (frame === null ? notice : null));
  const text = t(useStore(stream.state, browserPhaseText));
  // While waiting, a spinner labelled with the title text replaces the globe, which is hidden from
  // screen readers.
  const isLoading = useStore(stream.state, isWaiting);
  // Offers the manual retry, which calls `stream.restart`.
  const isStopped = useStore(stream.state, hasEnded);
  return (
    <StageMessage
      icon={isLoading ? <Spinner label={text} /> : <Globe aria-hidden="true" />}
      title={text}
    >
      {phase === 'none' && !notice && (
        <p>{t('Браузер пока не открыт — откроется автоматически, когда бот зайдёт на сайт')}</p>
      )}
      {notice && <p>{notice}</p>}
      {isStopped && (
        <Button size="sm" onClick={stream.restart}>
          {t('Проверить снова')}
        </Button>
      )}
    </StageMessage>
  );
}
