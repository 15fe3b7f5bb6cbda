/*
 * Draws the buttons for taking or returning control, refreshing a screenshot, checking the stream
 * again and going full screen. It keeps no state of its own: the parent passes in what is running
 * and who holds control, and gets presses back through callbacks. Two presses bypass the parent:
 * the restart goes straight to the stream, and full screen without a live picture is sent as a
 * page event.
 */
import { Maximize2 } from 'lucide-react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { controlMode, hasEnded, hasViewer } from '../browser/browserState';
import { DoneHandBackButton } from '../browser/DoneHandBackButton';
import type { BrowserStream } from '../browser/useBrowserStream';

interface ScreenControlsProps {
  stream: BrowserStream;
  isLive: boolean;
  isHolding: boolean;
  /** The name of the running action. */
  running: string | null;
  onSteer: (action: 'take' | 'release') => void;
  onRefresh: () => void;
  onFull: () => void;
}

/**
 * Holding control swaps the take button for the release button, so the two are not shown together.
 */
export function ScreenControls(props: ScreenControlsProps) {
  const { stream, isLive, isHolding, running, onSteer, onRefresh, onFull } = props;
  const { t } = useI18n();
  // This matters only for a live picture. Over a screenshot the take button stays enabled even
  // without a viewer.
  const canTake = useStore(
    stream.state,
    (state) => hasViewer(state) && controlMode(state) !== 'held-elsewhere',
  );
  // The button to check again needs both an ended stream and no live picture.
  const isStopped = useStore(stream.state, hasEnded);
  // Any running action disables take, release and refresh, while its name ("take", "release" or
  // "shot") decides which of them shows progress.
  const isBusy = running !== null;

  return (
    <div className="side577-controls">
      {isHolding ? (
        <DoneHandBackButton
          pending={running === 'release'}
          disabled={isBusy}
          onClick={() => onSteer('release')}
        />
      ) : (
        <Button
          variant="primary"
          data-side577-take=""
          disabled={isBusy || (isLive && !canTake)}
          onClick={() => onSteer('take')}
        >
          {running === 'take' && <Spinner />}
          {t('Взять управление')}
        </Button>
      )}
      {!isLive && (
        <RefreshButton
          label={t('Обновить снимок')}
          disabled={isBusy}
          isLoading={running === 'shot'}
          onRefresh={onRefresh}
        />
      )}
      {!isLive && isStopped && <Button onClick={stream.restart}>{t('Проверить снова')}</Button>}
      <IconButton
        data-side577-full=""
        label={t('Открыть на весь экран')}
        onClick={() => (isLive ? onFull() : emitPageEvent('tolva:open-live-screen-full-577'))}
      >
        <Maximize2 aria-hidden="true" />
      </IconButton>
    </div>
  );
}
