import { Globe, Lock } from 'lucide-react';
import { type ReactNode, type RefObject, useRef } from 'react';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { BlankPageForm } from '../browser/BlankPageForm';
import { isBlankBrowserPage } from '../browser/blankPage';
import { LeaveHint } from '../browser/LeaveHint';
import { LivePicture } from '../browser/LivePicture';
import { botDisplayName } from '../browser/notice';
import { browserPhaseText } from '../browser/phaseText';
import { canInput, hasEnded, hasFrame, isWaiting } from '../browser/types';
import type { BrowserStream } from '../browser/useBrowserStream';
import { usePageInput } from '../browser/usePageInput';
import { useStageSize } from '../browser/useStageSize';
import type { Steering } from '../browser/useSteering';

interface BrowserStageProps {
  bot: Bot;
  stage: RefObject<HTMLDivElement | null>;
  stream: BrowserStream;
  steering: Steering;
  /** The comfortable view stands over it. */
  isCovered: boolean;
}

export function BrowserStage({ bot, stage, stream, steering, isCovered }: BrowserStageProps) {
  const { t } = useI18n();
  const { state } = stream;
  const picture = useRef<HTMLImageElement>(null);
  const isAllowed = bot.browser !== false;
  const phase = useStore(state, (now) => now.phase);
  const isShown = useStore(state, hasFrame);
  const isBlank = useStore(state, isBlankBrowserPage) && isShown;
  const isSteering = useStore(state, canInput) && isShown && !isBlank;
  const input = usePageInput({ stream, stage, picture, isSteering });
  useStageSize(stage, stream, isCovered);

  function content(): ReactNode {
    if (!isAllowed) {
      const title = t('Браузер выключен для {value0}', { value0: botDisplayName(bot.name) });
      return (
        <Words icon={<Lock aria-hidden="true" />} title={title}>
          <p>{t('Включите переключатель выше, чтобы бот мог открывать сайты.')}</p>
        </Words>
      );
    }
    if (phase === 'denied') {
      return (
        <Words icon={<Lock aria-hidden="true" />} title={t('Доступ к браузеру закрыт')}>
          <p>
            {t(
              'Сессия не подтверждена. Войдите в Tolva снова — эфир остановлен, повторных попыток нет.',
            )}
          </p>
        </Words>
      );
    }
    if (isBlank) {
      return <BlankPageForm stream={stream} steering={steering} />;
    }
    return (
      <>
        {isShown && <LivePicture ref={picture} stream={stream} />}
        {phase !== 'live' && <Phase stream={stream} />}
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
      {isSteering && <LeaveHint />}
    </>
  );
}

interface WordsProps {
  icon: ReactNode;
  title: string;
  children?: ReactNode;
}

function Words({ icon, title, children }: WordsProps) {
  return (
    <div className="comp589-words">
      {icon}
      <strong>{title}</strong>
      {children}
    </div>
  );
}

/** Why no picture comes; over the last one when there is one. */
function Phase({ stream }: { stream: BrowserStream }) {
  const { t } = useI18n();
  const phase = useStore(stream.state, (state) => state.phase);
  // With a picture the notice stands below it.
  const notice = useStore(stream.state, ({ frame, notice }) => (frame === null ? notice : null));
  const text = t(useStore(stream.state, browserPhaseText));
  const isComing = useStore(stream.state, isWaiting);
  const isOver = useStore(stream.state, hasEnded);
  return (
    <Words icon={isComing ? <Spinner label={text} /> : <Globe aria-hidden="true" />} title={text}>
      {phase === 'none' && !notice && (
        <p>{t('Браузер пока не открыт — откроется автоматически, когда бот зайдёт на сайт')}</p>
      )}
      {notice && <p>{notice}</p>}
      {isOver && (
        <Button size="sm" onClick={stream.restart}>
          {t('Проверить снова')}
        </Button>
      )}
    </Words>
  );
}
