/*
 * Renders an element in a workspace whose engine keeps bots and accounts in memory, so that a test
 * can follow a model selection from the click to the changed bot. A selection first passes
 * `accept`, is then recorded in `saved` and finally written to the engine state, which the
 * rendered element reads.
 */
import { render } from '@testing-library/react';
import type { ReactElement } from 'react';
import { vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot, ModelSelection } from '../../engine/records/types';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';

/**
 * Renders an element with these bots and accounts. The engine accepts each selection unless
 * `accept` resolves to false.
 */
export function renderWithModels(
  element: ReactElement,
  bots: Bot[],
  instances: ProviderInstance[],
  calls: Parameters<typeof mockEngineCalls>[1] = {},
) {
  const engine = fakeEngine({ bots, instances });
  const api = mockEngineCalls(new EngineClient(), calls);
  const accept = vi.fn(async () => true);
  const saved: ModelSelection[] = [];
  const saveModel: EngineState['saveModel'] = async (botId, threadId, selection) => {
    // A refused selection leaves both `saved` and the bots unchanged.
    if (!(await accept())) return false;
    saved.push(selection);
    const take = (bot: Bot): Bot => {
      const tasks = bot.tasks.map((task) =>
        task.threadId === threadId ? { ...task, modelSelection: selection } : task,
      );
      // The bot's own thread has its selection on the bot as well as on a task, so both must
      // change. For any other thread only the matching task changes.
      const isMain = threadId === bot.threadId;
      return { ...bot, tasks, ...(isMain && { modelSelection: selection }) };
    };
    const known = engine.state.get().bots;
    engine.set({ bots: known.map((bot) => (bot.id === botId ? take(bot) : bot)) });
    return true;
  };
  // Changes the existing state object, so `engine.set` and the rendered element keep working with
  // the same one. It must happen before the render.
  Object.assign(engine.state, { saveModel, api });
  const view = render(inWorkspace(element, { engine: engine.state }));
  return { ...view, engine, accept, saved };
}

export const option = (id: string, values: object = {}) => ({ id, label: id, ...values });
