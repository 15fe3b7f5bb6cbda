let asked: string | null = null;

/** Leads to a server of the user's own. The list of them opens with it in view. */
export function openServer(openSettings: (tab: string) => void, name: string): void {
  asked = name;
  openSettings('skills');
}

/** Stands for a server that is yet to be added. */
export const NEW_SERVER = '';

export function takeAskedServer(): string | null {
  const taken = asked;
  asked = null;
  return taken;
}
