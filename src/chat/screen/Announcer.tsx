import { Suspense, useEffect, useState } from 'react';
import { getAnnouncementText } from '../../content/markdown/text/getAnnouncementText';
import type { EngineConfig } from '../../engine/records/providerTypes';
import type { Bot, Message } from '../../engine/records/types';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { onFinishedAnswer } from './onFinishedAnswer';

/**
 * Returns true if the page reads the bot's answers aloud. Only the device's own voice needs this,
 * because other speech services attach a voice note to each answer.
 */
export function isReadAloud(
  { voice656: voice }: Pick<Bot, 'voice656'>,
  config: Pick<EngineConfig, 'tts'> | null | undefined,
): boolean {
  if (voice.speakReplies) return true;
  if (config?.tts.provider !== 'system') return false;
  return voice.voiceNoteEveryReply ?? config.tts.everyReply;
}

const SpokenAnswer = lazyNamed(() => import('./SpokenAnswer'), 'SpokenAnswer');

/** Announces finished answers to screen readers, and reads them aloud if the bot is set to do so. */
export function Announcer() {
  const { engine, settingsStore } = useWorkspace();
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
