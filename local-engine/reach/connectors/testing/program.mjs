// The notes as a program, with a child of its own that never ends by itself.
import { spawn } from 'node:child_process';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { notesServer } from './notes.mjs';

const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], { stdio: 'ignore' });
const notes = [`program ${process.pid}`, `child ${child.pid}`];
await notesServer(notes).connect(new StdioServerTransport());
// Deaf to every polite request.
process.on('SIGTERM', () => {});
setInterval(() => {}, 1000);
