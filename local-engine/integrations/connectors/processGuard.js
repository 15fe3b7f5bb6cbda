// Runs between the engine and a program that the engine has started. The program gets its own
// process group, and the whole group is killed when the program exits or when the engine is gone.
// The guard notices a crashed engine because its stdin is closed.
import { spawn } from 'node:child_process';

const [command = '', ...args] = process.argv.slice(1);
const program = spawn(command, args, { detached: true, stdio: ['pipe', 'inherit', 'inherit'] });

function signalGroup(signal) {
  try {
    process.kill(-program.pid, signal);
  } catch {
    // The process group has already ended.
  }
}

let isEnding = false;
function end() {
  if (isEnding) return;
  isEnding = true;
  program.stdin.end();
  setTimeout(signalGroup, 700, 'SIGTERM');
  setTimeout(signalGroup, 1400, 'SIGKILL');
}

program.on('error', (error) => {
  console.error(error.message);
  process.exit(127);
});
program.on('exit', (code) => {
  signalGroup('SIGKILL');
  process.exit(code ?? 1);
});
program.stdin.on('error', () => {});
process.stdin.on('close', end).on('error', end).pipe(program.stdin);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, end);
