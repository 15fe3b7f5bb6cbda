import { Monitor } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { browserPhaseText } from '../browser/phaseText';
import type { BrowserStream } from '../browser/useBrowserStream';

interface NoScreenPictureProps {
  stream: BrowserStream;
  /** Whether there is a screenshot that could not be loaded. */
  hasBrokenShot: boolean;
}

/** The browser exists but cannot be watched in these phases. */
const failedPhases = new Set(['denied', 'busy', 'error']);

/** Explains why there is no picture, with a button that checks again. */
export function NoScreenPicture({ stream, hasBrokenShot }: NoScreenPictureProps) {
  const { t } = useI18n();
  const phase = useStore(stream.state, (state) => state.phase);
  const text = useStore(stream.state, browserPhaseText);
  const notice = useStore(stream.state, (state) => state.notice);
  if (phase === 'idle') return null;
  if (phase === 'connecting' || phase === 'reconnecting') {
    return <Spinner label={t('Подключаем…')} />;
  }
  const hasFailed = failedPhases.has(phase);
  let title = t(hasFailed ? text : 'Браузера пока нет');
  if (hasBrokenShot) title = t('Снимок экрана сейчас недоступен.');
  return (
    <EmptyState
      icon={<Monitor />}
      title={title}
      description={
        notice ||
        (!hasFailed &&
          t('Браузер пока не открыт — откроется автоматически, когда бот зайдёт на сайт'))
      }
      action={
        <Button size="sm" onClick={stream.restart}>
          {t('Проверить снова')}
        </Button>
      }
    />
  );
}
