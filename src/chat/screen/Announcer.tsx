import { Suspense, useEffect, useState } from 'react';
import { readable } from '../../content/markdown/text/readable';
import type { Message } from '../../engine/records/types';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { confirmSeen } from './confirmSeen';
import { followAnswers } from './followAnswers';
import { isReadAloud } from './isReadAloud';

const SpokenAnswer = lazyNamed(() => import('./SpokenAnswer'), 'SpokenAnswer');

/** Tells finished answers to those who hear the page, speaks those of bots that are to, and tells the
 * engine which ones were shown. */
export function Announcer() {
  const { engine, settingsStore, workspaceStore, navigation } = useWorkspace();
  const [told, setTold] = useState<{ answer: Message; isSpoken: boolean } | null>(null);
  useEffect(
    () =>
      followAnswers(engine, (answer) => {
        const { selectedBot, surfaceStatus } = engine.get();
        const config = settingsStore.get().config ?? surfaceStatus?.config;
        const isSpoken = selectedBot !== null && isReadAloud(selectedBot, config);
        setTold({ answer, isSpoken: isSpoken && !answer.hasFailed });
      }),
    [engine, settingsStore],
  );
  useEffect(
    () => confirmSeen({ engine, workspaceStore, navigation }),
    [engine, workspaceStore, navigation],
  );
  return (
    <>
      <div className="visually-hidden" aria-live="polite" data-find590-skip>
        {told && readable(told.answer.text)}
      </div>
      {told?.isSpoken && (
        <Suspense fallback={null}>
          <SpokenAnswer key={told.answer.id} text={told.answer.text} />
        </Suspense>
      )}
    </>
  );
}
