/** Looks again and again. A look that fails ends nothing: the next one comes all the same. What goes
 * on failing is told once. */
export function repeat(everyMs: number, look: () => unknown): NodeJS.Timeout {
  let told = '';
  const lookOnce = async () => {
    try {
      await look();
      told = '';
    } catch (error) {
      if (String(error) !== told) console.error(error);
      told = String(error);
    }
  };
  return setInterval(lookOnce, everyMs).unref();
}
