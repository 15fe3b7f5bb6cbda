import { jsonInit } from '../callApi';
import { fetchEngineJson } from '../client/engineFetch';

/** Returns false if the engine cannot send reports or feedback to the developers. */
export async function canSendReports(): Promise<boolean> {
  const preview = jsonInit('POST', { previewOnly: true });
  const { status } = await fetchEngineJson('/api/tolva-reports/submit', preview, 8000);
  return status !== 404;
}
