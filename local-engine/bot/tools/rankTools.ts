interface Named {
  name: string;
  description: string;
}

/** A model needs a few words. Each one is looked for in all descriptions, which can be megabytes. */
const MAX_WORDS = 50;

/**
 * Returns the tools that contain any of the words, the best match first. A match in the name
 * counts more than one in the description.
 */
export function rankTools<Tool extends Named>(tools: Tool[], query: string): Tool[] {
  const words = query.toLowerCase().match(/[\p{L}\p{N}]{2,}/gu) ?? [];
  const keywords = [...new Set(words)].slice(0, MAX_WORDS);
  const scoreOf = (tool: Named) => {
    const [name, description] = [tool.name.toLowerCase(), tool.description.toLowerCase()];
    return keywords.reduce((score, word) => {
      const inName = name.includes(word) ? 3 : 0;
      return score + inName + (description.includes(word) ? 1 : 0);
    }, 0);
  };
  return tools
    .map((tool) => ({ tool, score: scoreOf(tool) }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .map(({ tool }) => tool);
}
