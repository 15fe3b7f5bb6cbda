/*
 * Gives an overview of the bot's computer: a preview of its screen, the tiles for choosing where
 * it works, and links to its browser and files. The preview takes the first source available, from
 * the live picture through the last screenshot in the selected messages to an empty state with the
 * phase text. Clicks lead on through the side panel store or a page event. On mounting, a missing
 * or old surface status is requested again, and `ComputerTiles` reads the result from the engine.
 */
import { Folder, Globe, Monitor } from 'lucide-react';
import { useEffect, useState } from 'react';
import { effectiveSurface } from '../../engine/computerGuards';
import { screenMessageImageUrl } from '../../engine/endpoints/screens';
import { emitPageEvent } from '../../engine/pageEvents';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { botDisplayName } from '../browser/browserNotice';
import { hasFrame } from '../browser/browserState';
import { LivePicture } from '../browser/LivePicture';
import { browserPhaseText } from '../browser/phaseText';
import type { BrowserStream } from '../browser/useBrowserStream';
import { lastScreenMessage } from '../panel/screenMessages';
import { ComputerTiles } from './ComputerTiles';

/**
 * A status that is exactly 60 seconds old still counts as fresh.
 */
const STALE_AFTER_MS = 60_000;

const openBrowser = () => sidePanel.setSidePanelComputerView('browser');

interface ComputerOverviewProps {
  bot: Bot;
  threadId: string;
  stream: BrowserStream;
}

export function ComputerOverview({ bot, threadId, stream }: ComputerOverviewProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();

  useEffect(() => {
    // Reads the status once with `get` instead of subscribing, so the age is checked on mounting
    // and not again with each new status. Without any status, `isFresh` is falsy and a request
    // starts.
    const { surfaceStatus } = engine.get();
    const isFresh = surfaceStatus && Date.now() - surfaceStatus.checkedAt <= STALE_AFTER_MS;
    if (!isFresh) void engine.refreshSurfaceStatus();
  }, [engine]);

  return (
    <>
      <ScreenPreview bot={bot} threadId={threadId} stream={stream} />
      <ComputerTiles bot={bot} threadId={threadId} />
      <nav className="comp589-links">
        <Button onClick={openBrowser}>
          <Globe aria-hidden="true" />
          {t('Браузер')}
        </Button>
        <Button onClick={() => emitPageEvent('tolva:open-files-589')}>
          <Folder aria-hidden="true" />
          {t('Файлы')}
        </Button>
      </nav>
    </>
  );
}

/** A small picture of the bot's screen. A click opens the large view. */
function ScreenPreview({ bot, threadId, stream }: ComputerOverviewProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const isShown = useStore(stream.state, hasFrame);
  const isLive = useStore(stream.state, ({ phase }) => phase === 'live');
  const phaseText = useStore(stream.state, browserPhaseText);
  const message = useStore(engine, ({ selectedMessages }) => lastScreenMessage(selectedMessages));
  // Holds the address that failed to load rather than a flag, so the screenshot of a newer
  // message, which has another address, gets its own try.
  const [brokenScreenshot, setBrokenScreenshot] = useState<string>();
  const address = message && screenMessageImageUrl(threadId, message.id);
  // With no message and no failure both values are undefined and so is the result, which leads to
  // the empty state.
  const screenshot = address === brokenScreenshot ? undefined : address;

  const open = () => {
    // A frame shows that there is a browser to look at, even if the bot's chosen surface is a
    // different one.
    const isBrowser = isShown || effectiveSurface(bot) === 'browser';
    if (isBrowser) openBrowser();
    else emitPageEvent('tolva:open-live-screen-full-577');
  };

  // These are keys for `t`, translated where the chip is rendered. The phase text wins whenever
  // there is a frame, so a picture whose stream is no longer live is not labelled as the last
  // screenshot.
  let chip = 'Не в эфире';
  if (isShown) chip = phaseText;
  else if (screenshot) chip = 'Последний снимок';

  return (
    <button
      type="button"
      className="comp589-preview"
      aria-label={t('Открыть на весь экран')}
      onClick={open}
    >
      {isShown ? (
        <LivePicture stream={stream} />
      ) : screenshot ? (
        <img
          src={screenshot}
          alt={t('Снимок экрана бота')}
          onError={() => setBrokenScreenshot(screenshot)}
        />
      ) : (
        <span className="comp589-empty">
          <Monitor aria-hidden="true" />
          <strong>{t(phaseText)}</strong>
          <span>
            {t('Экран появится здесь, когда {value0} начнёт работать', {
              value0: botDisplayName(bot.name),
            })}
          </span>
        </span>
      )}
      <span className="comp589-chip">
        <span className={isLive ? 'screen-dot is-live' : 'screen-dot'} />
        {t(chip)}
      </span>
    </button>
  );
}
