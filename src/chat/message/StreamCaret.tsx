import { useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useChat } from '../ChatParts';

const lookEvery = 700;

/** The sign that an answer goes on. Words that arrive show it themselves; it breathes while none do. */
export function StreamCaret({ draftKey }: { draftKey: string | undefined }) {
  const { t } = useI18n();
  const { engine } = useChat();
  const [isWaiting, setIsWaiting] = useState(false);
  // Once in a while, so that no word costs anything.
  useEffect(() => {
    const read = () => engine.get().selectedStream.find(({ key }) => key === draftKey)?.text.length;
    let known = read();
    const timer = setInterval(() => {
      const length = read();
      setIsWaiting(length === known);
      known = length;
    }, lookEvery);
    return () => clearInterval(timer);
  }, [engine, draftKey]);
  return (
    <span
      className="stream-caret"
      role="img"
      aria-label={t('Ответ продолжается')}
      data-waiting={isWaiting || undefined}
    />
  );
}
