interface Named {
  name: string;
  description: string;
}

/**
 * Returns the tools that contain any of the words, the best match first. A match in the name
 * counts more than one in the description.
 */
export function rankTools<Tool extends Named>(tools: Tool[], query: string): Tool[] {
  const keywords = query.toLowerCase().match(/[\p{L}\p{N}]{2,}/gu) ?? [];
  const scoreOf = ({ name, description }: Named) =>
    keywords.reduce((score, word) => {
      const inName = name.toLowerCase().includes(word) ? 3 : 0;
      return score + inName + (description.toLowerCase().includes(word) ? 1 : 0);
    }, 0);
  return tools
    .map((tool) => ({ tool, score: scoreOf(tool) }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .map(({ tool }) => tool);
}
