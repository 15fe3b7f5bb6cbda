interface Named {
  id: string;
  name: string;
}

export interface RoomParticipants {
  people: Named[];
  bots: Named[];
}

/** True if a text begins with a name, as in “Mira, what do you think?” */
function isAddressedTo(text: string, name: string): boolean {
  const start = text.trimStart().toLowerCase();
  return (
    name !== '' && start.startsWith(name.toLowerCase()) && /^[,:!?]/.test(start.slice(name.length))
  );
}

/**
 * Returns the bots that should answer a message without an “@”. If other people are in the room,
 * only bots that the text addresses by name answer. Returns null if the user is alone with bots:
 * then any suitable bot may answer.
 */
export function findAddressees(
  text: string,
  participants: RoomParticipants,
  me: string,
): string[] | null {
  const addressed = participants.bots.filter(({ name }) => isAddressedTo(text, name));
  if (addressed.length > 0) return addressed.map(({ id }) => id);
  return participants.people.some(({ id }) => id !== me) ? [] : null;
}
