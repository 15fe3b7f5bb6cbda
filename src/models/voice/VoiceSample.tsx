/*
 * Lets the user hear a phrase spoken by the engine. A click sends the trimmed text for synthesis
 * and hands the sound to the player, whose state decides whether a stop button or a button to turn
 * on sound appears. Failures of the request and of playback end up in the same alert.
 */
import { Play, Square, Volume2 } from 'lucide-react';
import { useState } from 'react';
import { ttsSpeak656 } from '../../engine/endpoints/media';
import type { TtsSettings } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardActions } from '../CardActions';
import { speechErrorText } from './speechErrorText';
import { useSound } from './useSound';

/**
 * Applied twice: as the limit of the input and again when the text is cut before sending.
 */
const MAX_LENGTH = 500;

/** Plays a phrase with the current voice settings. */
export function VoiceSample({ tts }: { tts: TtsSettings | undefined }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Null means that nothing was typed yet, so the translated greeting is shown. An emptied field
  // is '' and stays empty, because ?? replaces null but not ''.
  const [typed, setTyped] = useState<string | null>(null);
  const { state, play, stop } = useSound();
  const { running, run, error, setError } = useAction(speechErrorText);
  const phrase = typed ?? t('Привет! Так звучит мой голос.');
  // Missing settings count as not ready, which disables the listen button.
  const isReady = tts?.ready === true;

  const listen = () =>
    run('play', async () => {
      const text = phrase.trim().slice(0, MAX_LENGTH);
      // The request is passed as a function, so the player itself starts it. A rate of 0 or a
      // missing one becomes 1. A false result means that playback failed without throwing, so the
      // message has to be set here; thrown errors get their text from speechErrorText.
      const hasPlayed = await play(() => ttsSpeak656(engine.api, { text }), tts?.playbackRate || 1);
      if (!hasPlayed) setError(t('Не удалось проиграть пробу.'));
    });

  return (
    <fieldset>
      <TextField
        label={t('Фраза для пробы')}
        data-r19j-sample-text=""
        maxLength={MAX_LENGTH}
        value={phrase}
        onChange={({ target }) => setTyped(target.value)}
      />
      <CardActions isBusy={running !== null}>
        <Button
          data-r19j-sample-play=""
          disabled={running !== null || !phrase.trim() || !isReady}
          onClick={listen}
        >
          {running ? <Spinner /> : <Play size={14} aria-hidden="true" />}
          {t('Послушать')}
        </Button>
        {state === 'playing' && (
          <Button data-r19j-sample-stop="" onClick={stop}>
            <Square size={14} aria-hidden="true" />
            {t('r20a.stop')}
          </Button>
        )}
        {state === 'blocked' && (
          <Button data-r19j-sample-unlock="" onClick={listen}>
            <Volume2 size={14} aria-hidden="true" />
            {t('Включить звук')}
          </Button>
        )}
      </CardActions>
      {!isReady && <small>{t('Сначала сохраните голос и ключ выше.')}</small>}
      {error && <p role="alert">{error}</p>}
    </fieldset>
  );
}
