import { NotesService } from '../../integrations/connectors/testing/notesService';
import { TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';

/** Starts an engine whose main bot has a model, and a service that keeps notes. */
export async function startNotesBot() {
  const [tolva, model, service] = await Promise.all([
    TestEngine.start(),
    TestModel.start(),
    NotesService.start(),
  ]);
  await tolva.connectModel(model, 'large');
  await tolva.call('POST', '/api/mcp/servers', { name: 'notes', type: 'http', url: service.url });
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  return { tolva, model, service, bot: await tolva.mainBot() };
}
