/** Informs the user if the agent detects the start of a phrase but never its end. */
export class StuckPhraseNotice {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isShown = false;

  constructor(
    private readonly text: string,
    private readonly show: (text: string | null) => void,
    private readonly afterMs = 8000,
  ) {}

  begin(): void {
    if (this.timer !== undefined || this.isShown) return;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.isShown = true;
      this.show(this.text);
    }, this.afterMs);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  clear(): void {
    this.stop();
    if (this.isShown) this.show(null);
    this.isShown = false;
  }
}
