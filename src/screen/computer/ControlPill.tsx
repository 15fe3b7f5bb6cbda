/*
 * Turns the live browser stream and its steering into a small status pill. Two values are read
 * from the stream's store, the control mode and whether a viewer exists. The mode picks the text
 * and at most one button: someone in control can hand back, a watcher can take over, and
 * 'held-elsewhere' gets text alone.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { controlMode, hasViewer } from '../browser/browserState';
import { DoneHandBackButton } from '../browser/DoneHandBackButton';
import type { BrowserStream } from '../browser/useBrowserStream';
import type { Steering } from '../browser/useSteering';

/**
 * The keys must cover every mode `controlMode` can return, as the text is looked up by mode
 * without a fallback.
 */
const modeTexts = {
  controlling: 'Вы управляете',
  'held-elsewhere': 'Управляет человек в другом окне',
  watching: 'Наблюдаю',
};

/** Shows who controls the browser, with a button to take or release control. */
export function ControlPill({ stream, steering }: { stream: BrowserStream; steering: Steering }) {
  const { t } = useI18n();
  const mode = useStore(stream.state, controlMode);
  const isConnected = useStore(stream.state, hasViewer);
  // `running` names the action under way, or is null. Either action blocks both buttons, but each
  // button shows progress only for its own.
  const { running, take, release } = steering;
  return (
    <div className="comp589-pill" data-mode={mode}>
      <span className="screen-dot" />
      <span>{t(modeTexts[mode])}</span>
      {mode === 'controlling' && (
        <DoneHandBackButton
          size="sm"
          pending={running === 'release'}
          disabled={running !== null}
          onClick={release}
        />
      )}
      {mode === 'watching' && (
        <Button
          size="sm"
          variant="primary"
          disabled={running !== null || !isConnected}
          onClick={take}
        >
          {running === 'take' && <Spinner />}
          {t('Взять управление')}
        </Button>
      )}
    </div>
  );
}
