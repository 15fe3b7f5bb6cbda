import { useEffect, useEffectEvent, useState } from 'react';
import { silenceChat } from '../../../models/voice/callVoice';
import type { Selection } from '../../../shell/engineState/types';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { createCallLine } from './createCallLine';
import { createTurnsCall, type TurnsCall } from './createTurnsCall';

/** Two calls would both send what the one microphone hears. */
let endOther = () => {};

/** A call that lasts as long as the component. */
export function useTurnsCall(target: Selection, onEnd: () => void): TurnsCall {
  const { engine, settingsStore } = useWorkspace();
  const [call] = useState(() => createTurnsCall(createCallLine({ engine, settingsStore }, target)));
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    endOther();
    const endThis = () => end();
    endOther = endThis;
    const letChatSpeak = silenceChat();
    call.start();
    return () => {
      if (endOther === endThis) endOther = () => {};
      letChatSpeak();
      call.stop();
      // Something else took its place, such as a live call. It must not begin again after that.
      endThis();
    };
  }, [call]);
  return call;
}
