/*
 * Shows a bot's live browser, or the last screen picture when there is no live one, with the
 * controls to take and release it. `BotScreen` reads everything live from the stream's state,
 * while `useSteering` runs the actions and keeps their error. Control has two sources: the stream
 * says who owns a browser, and `heldScreens` remembers a screen taken without one. `steer` and
 * `isHolding` choose between them by the same test and must stay in step.
 */
import { useEffect, useRef, useState } from 'react';
import { screenMessageImageUrl, takeScreenshot } from '../../engine/endpoints/screens';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { FullscreenBrowser } from '../browser/fullscreen/FullscreenBrowser';
import { PageWay } from '../browser/PageWay';
import { PageRequests } from '../browser/requests/PageRequests';
import { TypeForm } from '../browser/TypeForm';
import { canInput, controlMode, hasLivePicture, hasViewer, isKnownFree } from '../browser/types';
import { panelSize, useBrowserStream } from '../browser/useBrowserStream';
import { useSteering } from '../browser/useSteering';
import { lastScreenMessage } from '../panel/screenMessages';
import { heldScreens, steerScreen } from './heldScreens';
import { ScreenControls } from './ScreenControls';
import { ScreenNotes } from './ScreenNotes';
import { ScreenStage } from './ScreenStage';
import { ScreenStatus } from './ScreenStatus';
import './ScreenTab.css';

/** What the bot of the open thread sees: its browser, live, or the last picture of its screen. */
export function ScreenTab() {
  const { engine } = useWorkspace();
  const selection = useStore(engine, (state) => state.selection);
  // Without a selection both ids are empty strings, and the view is still rendered.
  const { botId = '', threadId = '' } = selection ?? {};
  // What was begun for one bot never ends in the view of another.
  return <BotScreen key={`${botId} ${threadId}`} botId={botId} threadId={threadId} />;
}

/** The screen message that was asked for, else the newest one, as the address of its picture. */
function useShot(threadId: string, version: number): string | undefined {
  const { engine } = useWorkspace();
  const askedFor = useStore(sidePanel.state, (state) => state.screenMessageId);
  // The requested message counts only if it is among the selected messages and is a screen
  // message. Otherwise the newest picture is used.
  const message = useStore(
    engine,
    ({ selectedMessages }) =>
      selectedMessages.find(({ id, kind }) => id === askedFor && kind === 'screen') ??
      lastScreenMessage(selectedMessages),
  );
  if (!message) return undefined;
  const address = screenMessageImageUrl(threadId, message.id);
  // A new picture can have the same message id and so the same address. The changed query, for
  // example `?v=2` after two refreshes, makes the browser load it again.
  return version > 0 ? `${address}?v=${version}` : address;
}

function BotScreen({ botId, threadId }: { botId: string; threadId: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // One element shared by the stage that draws it, the steering and the page requests.
  const stage = useRef<HTMLDivElement>(null);
  const stream = useBrowserStream(botId, threadId, true);
  const steering = useSteering(stream.driver, stage);
  const [version, setVersion] = useState(0);
  const [isFull, setIsFull] = useState(false);
  const shot = useShot(threadId, version);

  const isLive = useStore(stream.state, hasLivePicture);
  const phase = useStore(stream.state, (state) => state.phase);
  const isOwned = useStore(stream.state, (state) => state.control.owned);
  // The right to give input isn't enough: without a live picture there is nothing to click on, so
  // the typing form and the page address stay hidden too.
  const isSteering = useStore(stream.state, canInput) && isLive;
  const isScreenHeld = useStore(heldScreens, (held) => held[botId] === true);
  // A browser that is only starting hears already who takes it.
  const hasLine = useStore(stream.state, hasViewer);
  // Once the stream has a picture or a viewer, its own record of the owner counts. Before that,
  // only the remembered state of the screen can tell.
  const isHolding = isLive || hasLine ? isOwned : isScreenHeld;
  const isFree = useStore(stream.state, isKnownFree);
  useEffect(() => {
    // The engine forgets who has control when it is started anew.
    if (isFree) heldScreens.set({ [botId]: false });
  }, [isFree, botId]);
  const liveMode = useStore(stream.state, controlMode);
  // Without a live picture the mode is `screen`, whatever the stream reports, and `ScreenNotes`
  // then shows errors itself.
  const mode = isLive ? liveMode : 'screen';

  async function steer(action: 'take' | 'release'): Promise<void> {
    // With no stream to ask, control goes through the engine's screen endpoint, and `steerScreen`
    // stores its answer. Otherwise the matching method of `steering` does the work.
    if (!isLive && !hasLine) {
      await steering.step(action, () => steerScreen(engine.api, botId, action));
      // Whoever takes a screen that rests wakes it.
      stream.driver?.lookAgain();
    } else if ((await steering[action]()) && action === 'release') {
      // The screen may have been taken before the browser went live. Without this reset,
      // `isHolding` would fall back to the old value when the stream ends and still claim control.
      heldScreens.set({ [botId]: false });
    }
  }
  // Returns the stream to the size of the panel, as the full-screen view is gone.
  const leaveFull = () => {
    setIsFull(false);
    stream.driver?.resize(panelSize());
  };
  const refresh = async () => {
    const isTaken = await steering.step('shot', () => takeScreenshot(engine.api, botId, threadId));
    // Changes the address only after a successful shot. After a failure the old picture stays and
    // `steering.error` tells why.
    if (isTaken) setVersion(version + 1);
  };

  // The live attribute takes the first that applies: `browser` for a live picture, `screen` for a
  // still one, else the phase of the stream.
  return (
    <section
      className="side577-screen"
      aria-label={t('Экран')}
      data-side577-live={isLive ? 'browser' : shot ? 'screen' : phase}
      data-side577-mode={mode}
    >
      <ScreenStatus stream={stream} isLive={isLive} hasShot={shot !== undefined} />
      {isSteering && <PageWay stream={stream} />}
      {/* Each picture begins whole. */}
      <ScreenStage
        key={String(isLive)}
        {...{ stage, stream, steering, isLive, isSteering, shot }}
      />
      {(isLive || shot) && (
        <ScreenControls
          {...{ stream, isLive, isHolding }}
          running={steering.running}
          onSteer={steer}
          onRefresh={refresh}
          onFull={() => setIsFull(true)}
        />
      )}
      <ScreenNotes {...{ stream, isHolding, isSteering, mode }} error={steering.error} />
      {isLive && <PageRequests stream={stream} stage={stage} />}
      {isSteering && <TypeForm stream={stream} marks={{ 'data-side577-typeinput': '' }} />}
      {isFull && <FullscreenBrowser stream={stream} onExit={leaveFull} />}
    </section>
  );
}
