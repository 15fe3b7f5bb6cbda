/** Begins a live call with the bot; the services for it come with the voice area. */
export function LiveCallControl() {
  return null;
}
