import { Globe } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { browserPhaseText } from './phaseText';
import { hasEnded, isWaiting } from './types';
import type { BrowserStream } from './useBrowserStream';
import './PhaseNote.css';

interface StageWordsProps {
  icon: ReactNode;
  title: string;
  children?: ReactNode;
}

export function StageWords({ icon, title, children }: StageWordsProps) {
  return (
    <div className="stage-words">
      {icon}
      <strong>{title}</strong>
      {children}
    </div>
  );
}

/** Why no picture comes; over the last one when there is one. */
export function PhaseNote({ stream }: { stream: BrowserStream }) {
  const { t } = useI18n();
  const phase = useStore(stream.state, (state) => state.phase);
  // With a picture the notice stands below it.
  const notice = useStore(stream.state, ({ frame, notice }) => (frame === null ? notice : null));
  const text = t(useStore(stream.state, browserPhaseText));
  const isComing = useStore(stream.state, isWaiting);
  const isOver = useStore(stream.state, hasEnded);
  return (
    <StageWords
      icon={isComing ? <Spinner label={text} /> : <Globe aria-hidden="true" />}
      title={text}
    >
      {phase === 'none' && !notice && (
        <p>{t('Браузер пока не открыт — откроется автоматически, когда бот зайдёт на сайт')}</p>
      )}
      {notice && <p>{notice}</p>}
      {isOver && (
        <Button size="sm" onClick={stream.restart}>
          {t('Проверить снова')}
        </Button>
      )}
    </StageWords>
  );
}
