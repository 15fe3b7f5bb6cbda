import { type Reply, type TestModel, toolCall } from '../../integrations/models/testModel';

/**
 * Returns a function that writes the calls of browser tools. Elements are given by their visible
 * names, which are looked up in the page text as a model would do. The test starts its model
 * later, so a call asks for it only when it is sent.
 */
export const createBrowserCalls =
  (getModel: () => TestModel) =>
  (name: string, input: Record<string, unknown>): Reply => ({
    get calls() {
      const results = getModel()
        .requests.at(-1)
        ?.messages.map(({ content }) => content);
      const findRef = (label: unknown) => {
        const named = new RegExp(`\\[(\\w+) \\w+ "${label}"`, 'g');
        return [...(results?.join('\n') ?? '').matchAll(named)].at(-1)?.[1] ?? label;
      };
      const { ref, press, fields } = input;
      const changes = {
        ...{ what: 'It', sends: false, ...input },
        ...(ref !== undefined && { ref: findRef(ref) }),
        ...(press !== undefined && { press: findRef(press) }),
        ...(Array.isArray(fields) && {
          fields: fields.map((field) => ({ ...field, ref: findRef(field.ref) })),
        }),
      };
      return [toolCall(`agent_browser_${name}`, changes)];
    },
  });
