interface Named {
  name: string;
  description: string;
}

/** The tools in which the words occur, the best first. A word in the name counts more. */
export function rankTools<Tool extends Named>(tools: Tool[], words: string): Tool[] {
  const wanted = words.toLowerCase().match(/[\p{L}\p{N}]{2,}/gu) ?? [];
  const scoreOf = ({ name, description }: Named) =>
    wanted.reduce((score, word) => {
      const inName = name.toLowerCase().includes(word) ? 3 : 0;
      return score + inName + (description.toLowerCase().includes(word) ? 1 : 0);
    }, 0);
  return tools
    .map((tool) => ({ tool, score: scoreOf(tool) }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .map(({ tool }) => tool);
}
