/** Replaces the browser's speech recognition. Tests control the instance that was started last. */
export class FakeRecogniser {
  static last: FakeRecogniser;
  /** If this is set, every start of the recognition fails with this error code. */
  static failure = '';
  lang = '';
  starts = 0;
  onaudiostart: (() => void) | null = null;
  onresult = (_: object) => {};
  onerror = (_: object) => {};
  onend: (() => void) | null = null;

  start() {
    FakeRecogniser.last = this;
    this.starts += 1;
    setTimeout(() => (FakeRecogniser.failure ? this.fail() : this.onaudiostart?.()));
  }
  stop() {
    this.onend?.();
  }
  abort() {
    this.onend?.();
  }
  fail(error = FakeRecogniser.failure) {
    this.onerror({ error });
    this.onend?.();
  }
  recognise = (...said: string[]) =>
    this.onresult({ results: said.map((transcript) => [{ transcript }]) });
}
