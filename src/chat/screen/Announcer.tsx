import { useEffect, useState } from 'react';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { announceAnswers } from './announceAnswers';

export function Announcer() {
  const { engine } = useWorkspace();
  const [text, setText] = useState('');
  useEffect(() => announceAnswers(engine, setText), [engine]);
  return (
    <div className="visually-hidden" aria-live="polite" data-find590-skip>
      {text}
    </div>
  );
}
