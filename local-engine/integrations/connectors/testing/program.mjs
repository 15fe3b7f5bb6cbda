// The notes server as a program, with a child process that never exits by itself.
import { spawn } from 'node:child_process';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { notesServer } from './notesServer.mjs';

const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], { stdio: 'ignore' });
const notes = [`program ${process.pid}`, `child ${child.pid}`];
await notesServer(notes).connect(new StdioServerTransport());
// The program does not end on SIGTERM, so the tests show whether it is killed.
process.on('SIGTERM', () => {});
setInterval(() => {}, 1000);
