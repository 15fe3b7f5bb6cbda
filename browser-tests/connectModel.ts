import { TestModel } from '../local-engine/integrations/models/testModel';
import type { TestEngine } from './engine';

/** Connects a model of the owner. Its prices are known, so that the tests can check costs. */
export async function connectModel(engine: TestEngine, displayName: string): Promise<TestModel> {
  const model = await TestModel.start();
  model.models = [{ id: 'large', pricing: { prompt: '0.000001', completion: '0.000001' } }];
  await engine.send('POST', '/api/instances/openai-compat', { displayName, url: model.url });
  return model;
}
