interface Named {
  id: string;
  name: string;
}

interface Said {
  authorKind: string;
  authorId?: string | null;
  text: string;
  turnState?: string | null;
}

export interface RoomTalk {
  people: Named[];
  bots: Named[];
  /** The latest ones, the newest last. */
  messages: Said[];
}

/** How people call each other where they write: “Mira, what do you think?” */
function calls(text: string, name: string): boolean {
  const words = text.trimStart().toLowerCase();
  return (
    name !== '' && words.startsWith(name.toLowerCase()) && /^[,:!?]/.test(words.slice(name.length))
  );
}

const firstName = ({ name }: Named): string => name.split(' ')[0] ?? '';

/** The bot that has asked this person back, with nobody else in between. */
function findAsking(messages: Said[], me: string): string | undefined {
  const last = messages.at(-1);
  const isQuestion = /[?？]/.test(
    last?.text
      .trim()
      .split(/\n\s*\n/)
      .at(-1) ?? '',
  );
  if (last?.authorKind !== 'bot' || last.turnState !== 'done' || !isQuestion) return undefined;
  const asker = messages.findLast(({ authorKind }) => authorKind === 'person');
  return asker?.authorId === me ? (last.authorId ?? undefined) : undefined;
}

/** The bots that a message without any “@” is for. People who talk with each other are left alone; null
 * where only bots are there to hear it: then whichever of them fits. */
export function findAddressees(text: string, talk: RoomTalk, me: string): string[] | null {
  const called = talk.bots.filter(({ name }) => calls(text, name));
  if (called.length > 0) return called.map(({ id }) => id);
  const others = talk.people.filter(({ id }) => id !== me);
  if (others.length === 0) return null;
  if (others.some((person) => calls(text, firstName(person)) || calls(text, person.name)))
    return [];
  const asking = findAsking(talk.messages, me);
  return talk.bots.some(({ id }) => id === asking) && asking ? [asking] : [];
}
