interface Named {
  id: string;
  name: string;
}

export interface RoomTalk {
  people: Named[];
  bots: Named[];
}

/** How people call each other where they write: “Mira, what do you think?” */
function calls(text: string, name: string): boolean {
  const words = text.trimStart().toLowerCase();
  return (
    name !== '' && words.startsWith(name.toLowerCase()) && /^[,:!?]/.test(words.slice(name.length))
  );
}

/** The bots that a message without any “@” is for. People who talk with each other are left alone, also
 * when a bot has spoken last; null where only bots are there to hear it: then whichever of them fits. */
export function findAddressees(text: string, talk: RoomTalk, me: string): string[] | null {
  const called = talk.bots.filter(({ name }) => calls(text, name));
  if (called.length > 0) return called.map(({ id }) => id);
  return talk.people.some(({ id }) => id !== me) ? [] : null;
}
