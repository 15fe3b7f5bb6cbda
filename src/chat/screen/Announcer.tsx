import { Suspense, useEffect, useState } from 'react';
import { getAnnouncementText } from '../../content/markdown/text/getAnnouncementText';
import type { Message } from '../../engine/records/types';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { isReadAloud } from './isReadAloud';
import { markAnswersSeen } from './markAnswersSeen';
import { onFinishedAnswer } from './onFinishedAnswer';

const SpokenAnswer = lazyNamed(() => import('./SpokenAnswer'), 'SpokenAnswer');

/**
 * Announces finished answers to screen readers, reads them aloud if the bot is set to do so, and
 * reports to the engine which answers the user has seen.
 */
export function Announcer() {
  const { engine, settingsStore, workspaceStore, navigation } = useWorkspace();
  const [announced, setAnnounced] = useState<{ answer: Message; isSpoken: boolean } | null>(null);
  useEffect(
    () =>
      onFinishedAnswer(engine, (answer) => {
        const { selectedBot, surfaceStatus } = engine.get();
        const config = settingsStore.get().config ?? surfaceStatus?.config;
        const isSpoken = selectedBot !== null && isReadAloud(selectedBot, config);
        setAnnounced({ answer, isSpoken: isSpoken && !answer.hasFailed });
      }),
    [engine, settingsStore],
  );
  useEffect(
    () => markAnswersSeen({ engine, workspaceStore, navigation }),
    [engine, workspaceStore, navigation],
  );
  return (
    <>
      <div className="visually-hidden" aria-live="polite" data-find590-skip>
        {announced && getAnnouncementText(announced.answer.text)}
      </div>
      {announced?.isSpoken && (
        <Suspense fallback={null}>
          <SpokenAnswer key={announced.answer.id} text={announced.answer.text} />
        </Suspense>
      )}
    </>
  );
}
