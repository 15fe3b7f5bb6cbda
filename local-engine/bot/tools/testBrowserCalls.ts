import { type Reply, type TestModel, toolCall } from '../../integrations/models/testModel';

/**
 * Returns a function that writes the calls of browser tools. `ref` is the visible name of an
 * element, which is looked up in the page text as a model would do. The test starts its model
 * later, so a call asks for it only when it is sent.
 */
export const createBrowserCalls =
  (getModel: () => TestModel) =>
  (name: string, input: Record<string, unknown>): Reply => ({
    get calls() {
      const results = getModel()
        .requests.at(-1)
        ?.messages.map(({ content }) => content);
      const named = new RegExp(`\\[(\\w+) \\w+ "${input.ref}"`, 'g');
      const ref = [...(results?.join('\n') ?? '').matchAll(named)].at(-1)?.[1];
      const changes = { what: 'It', sends: false, ...input, ...(ref && { ref }) };
      return [toolCall(`agent_browser_${name}`, changes)];
    },
  });
