/*
 * Shows the page of the bot's browser, or a text that explains why it cannot be seen, and takes
 * the user's input while they steer. Selectors on the stream's store feed `content`, which returns
 * the first case that applies, from a switched-off browser to the live picture. The parent owns
 * the `stage` ref, because steering focuses the same element that is measured and receives input
 * here.
 */
import { Lock } from 'lucide-react';
import { type ReactNode, type RefObject, useRef } from 'react';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { BlankPageForm } from '../browser/BlankPageForm';
import { isBlankBrowserPage } from '../browser/blankPage';
import { botDisplayName } from '../browser/browserNotice';
import { canInput, hasFrame } from '../browser/browserState';
import { KeyboardExitHint } from '../browser/KeyboardExitHint';
import { LivePicture } from '../browser/LivePicture';
import { PhaseNote, StageMessage } from '../browser/PhaseNote';
import type { BrowserStream } from '../browser/useBrowserStream';
import { usePageInput } from '../browser/usePageInput';
import { useStageSize } from '../browser/useStageSize';
import type { Steering } from '../browser/useSteering';

interface BrowserStageProps {
  bot: Bot;
  stage: RefObject<HTMLDivElement | null>;
  stream: BrowserStream;
  steering: Steering;
  /** Whether the full-screen view covers the stage. */
  isCovered: boolean;
}

export function BrowserStage({ bot, stage, stream, steering, isCovered }: BrowserStageProps) {
  const { t } = useI18n();
  const { state } = stream;
  const picture = useRef<HTMLImageElement>(null);
  const isAllowed = bot.browser !== false;
  const phase = useStore(state, (now) => now.phase);
  const isShown = useStore(state, hasFrame);
  // Before the first frame the form for a blank page stays hidden, so the stage can show the
  // connection phase instead.
  const isBlank = useStore(state, isBlankBrowserPage) && isShown;
  // A blank page is covered by a form with its own controls, so the stage must not treat input
  // there as meant for the page.
  const isSteering = useStore(state, canInput) && isShown && !isBlank;
  const input = usePageInput({ stream, stage, picture, isSteering });
  useStageSize(stage, stream, isCovered);

  function content(): ReactNode {
    // Tested before the phase, so a switched-off browser gets this text whatever state the stream
    // is in.
    if (!isAllowed) {
      const title = t('Браузер выключен для {value0}', { value0: botDisplayName(bot.name) });
      return (
        <StageMessage icon={<Lock aria-hidden="true" />} title={title}>
          <p>{t('Включите переключатель выше, чтобы бот мог открывать сайты.')}</p>
        </StageMessage>
      );
    }
    if (phase === 'denied') {
      return (
        <StageMessage icon={<Lock aria-hidden="true" />} title={t('Доступ к браузеру закрыт')}>
          <p>
            {t(
              'Сессия не подтверждена. Войдите в Tolva снова — эфир остановлен, повторных попыток нет.',
            )}
          </p>
        </StageMessage>
      );
    }
    if (isBlank) {
      return <BlankPageForm stream={stream} steering={steering} />;
    }
    // Both parts can appear together: if the phase leaves `live` while the state still has a
    // frame, the note joins the last picture instead of replacing it.
    return (
      <>
        {isShown && <LivePicture ref={picture} stream={stream} />}
        {phase !== 'live' && <PhaseNote stream={stream} />}
      </>
    );
  }

  return (
    <>
      <div
        {...input}
        ref={stage}
        className={isSteering ? 'comp589-stage is-controlling' : 'comp589-stage'}
      >
        {content()}
      </div>
      {isSteering && <KeyboardExitHint />}
    </>
  );
}
