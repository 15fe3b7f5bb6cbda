const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Brings a message of a room that opens into view, once it is there. */
export async function showRoomMessage(id: string): Promise<void> {
  for (let looks = 0; looks < 30; looks += 1) {
    await wait(100);
    const message = document.querySelector(`[data-r20a-msg="${CSS.escape(id)}"]`);
    if (!message) continue;
    message.scrollIntoView({ block: 'center' });
    // What stands above it may have grown meanwhile.
    await wait(200);
    message.scrollIntoView({ block: 'center' });
    return;
  }
}
