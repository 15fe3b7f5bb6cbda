import { useEffect, useEffectEvent, useState } from 'react';
import { muteChat } from '../../../models/voice/muteChat';
import type { Selection } from '../../../shell/engineState/types';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { endDictations } from '../../speech/dictations';
import { createTurnsCall, type TurnsCall } from './createTurnsCall';
import { createTurnsCallConnection } from './createTurnsCallConnection';

/** Ends the running turns call. Two calls would both send what the microphone records. */
let endOtherCall = () => {};

/** Runs a turns call while the component is mounted. */
export function useTurnsCall(target: Selection, onEnd: () => void): TurnsCall {
  const { engine, settingsStore } = useWorkspace();
  const [call] = useState(() =>
    createTurnsCall(createTurnsCallConnection({ engine, settingsStore }, target)),
  );
  const notifyEnd = useEffectEvent(onEnd);
  useEffect(() => {
    endOtherCall();
    const endThis = () => notifyEnd();
    endOtherCall = endThis;
    endDictations(engine);
    const resumeChatSpeech = muteChat();
    call.start();
    return () => {
      if (endOtherCall === endThis) endOtherCall = () => {};
      resumeChatSpeech();
      call.stop();
      // Informs the parent that this call has ended. Otherwise the parent would start it again
      // after the live call that has replaced it.
      endThis();
    };
  }, [call, engine]);
  return call;
}
