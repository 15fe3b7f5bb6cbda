import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { prepareRunner } from './prepareRunner';
import { createRunnerServer } from './runnerServer';

// A program of its own: an MCP server that reads from one service, as its manifest says.
try {
  const { manifest, credential } = await prepareRunner(process.argv.slice(2), process.env);
  await createRunnerServer(manifest, { credential }).connect(new StdioServerTransport());
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
