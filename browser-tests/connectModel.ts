import { TestModel } from '../local-engine/integrations/models/testModel';
import type { TestEngine } from './engine';

/** Gives the owner a model of their own, whose prices are known. */
export async function connectModel(engine: TestEngine, displayName: string): Promise<TestModel> {
  const model = await TestModel.start();
  model.models = [{ id: 'large', pricing: { prompt: '0.000001', completion: '0.000001' } }];
  await engine.change('POST', '/api/instances/openai-compat', { displayName, url: model.url });
  return model;
}
