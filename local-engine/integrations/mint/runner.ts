import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { prepareRunner } from './prepareRunner';
import { createRunnerServer } from './runnerServer';

// Entry point of a separate program: an MCP server that reads from one service as its manifest
// describes.
try {
  const { manifest, credential } = await prepareRunner(process.argv.slice(2), process.env);
  await createRunnerServer(manifest, { credential }).connect(new StdioServerTransport());
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
