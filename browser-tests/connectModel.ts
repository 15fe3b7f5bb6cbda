import type { Page } from '@playwright/test';
import { TestModel } from '../local-engine/reach/models/testModel';
import type { TestEngine } from './engine';

/** Gives the owner a model of their own, whose prices are known. */
export async function connectModel(
  page: Page,
  engine: TestEngine,
  displayName: string,
): Promise<TestModel> {
  const model = await TestModel.start();
  model.models = [{ id: 'large', pricing: { prompt: '0.000001', completion: '0.000001' } }];
  const data = { displayName, url: model.url };
  await page.request.post(`${engine.url}/api/instances/openai-compat`, { data });
  return model;
}
