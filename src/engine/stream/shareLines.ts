import { newUuid } from '../newUuid';

/** A browser opens six connections to an engine. One brings the events; two stay free, or whatever
 * people do would wait for ever. */
const MOST_HELD = 3;
const TELL_EVERY = 4000;
/** A window that was killed says nothing any more. */
const GONE_AFTER = 12_500;

interface Told {
  line: string;
  /** Who has the greater one goes first; null without a connection. */
  rank: string | null;
}

interface LongLine {
  /** Screens go first: a room can ask now and then instead. */
  kind: 'room' | 'screen';
  isHeld(): boolean;
  /** Hears again and again whether this line may be held beside those of the other windows. */
  settle(mayHold: boolean): void;
}

/** Shares the few connections among all windows; those that were used last go first. */
export function shareLines({ kind, isHeld, settle }: LongLine): () => void {
  const line = newUuid();
  const others = new Map<string, { rank: string; heardAt: number }>();
  const channel = new BroadcastChannel('tolva:lines');
  let rank = '';

  const tell = (isHolding = isHeld()) =>
    channel.postMessage({ line, rank: isHolding ? rank : null } satisfies Told);

  function weigh(): void {
    const since = Date.now() - GONE_AFTER;
    const before = [...others.values()].filter((it) => it.heardAt > since && it.rank > rank);
    settle(before.length < MOST_HELD);
  }

  function use(): void {
    rank = `${kind} ${Date.now()} ${line}`;
    weigh();
    tell();
  }

  channel.onmessage = ({ data }: MessageEvent<Told>) => {
    if (data.rank === null) others.delete(data.line);
    else others.set(data.line, { rank: data.rank, heardAt: Date.now() });
    weigh();
  };
  const timer = setInterval(() => {
    weigh();
    tell();
  }, TELL_EVERY);
  window.addEventListener('focus', use);
  use();

  return () => {
    clearInterval(timer);
    window.removeEventListener('focus', use);
    tell(false);
    channel.close();
  };
}
