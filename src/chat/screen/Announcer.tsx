import { useEffect, useState } from 'react';
import type { EngineState } from '../../shell/engineState/types';
import { announceAnswers } from './announceAnswers';

export function Announcer({ engine }: { engine: EngineState }) {
  const [text, setText] = useState('');
  useEffect(() => announceAnswers(engine, setText), [engine]);
  return (
    <div className="visually-hidden" aria-live="polite" data-find590-skip>
      {text}
    </div>
  );
}
