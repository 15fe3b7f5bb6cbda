/**
 * Returns a function that asks about each path only once. One call can name thousands of files, and the
 * same folders with each of them.
 */
export function rememberAnswers<Answer>(
  ask: (path: string) => Promise<Answer>,
): (path: string) => Promise<Answer> {
  const answers = new Map<string, Promise<Answer>>();
  return (path) => {
    const answer = answers.get(path) ?? ask(path);
    answers.set(path, answer);
    return answer;
  };
}
