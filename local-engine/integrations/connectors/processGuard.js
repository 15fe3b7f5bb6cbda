// Runs between the engine and a program that the engine has started. The program ends together
// with all of its child processes when it exits or when the engine is gone. The guard notices a
// crashed engine because its stdin is closed.
import { execFile, spawn } from 'node:child_process';

const isWindows = process.platform === 'win32';
const [command = '', ...args] = process.argv.slice(1);
const options = { detached: !isWindows, stdio: ['pipe', 'inherit', 'inherit'], windowsHide: true };
// `windowsCommand.ts` quotes batch files such as `npx.cmd`, which only the shell can start.
const program =
  isWindows && command.startsWith('"')
    ? spawn([command, ...args].join(' '), { ...options, shell: true })
    : spawn(command, args, options);

/** The program has its own process group. Windows has neither such groups nor signals. */
function signalGroup(signal) {
  try {
    if (!isWindows) process.kill(-program.pid, signal);
    else if (signal === 'SIGKILL') program.kill(signal);
  } catch {
    // The process group has already ended.
  }
}

/**
 * Lists the processes that are younger than the guard, each with its parent. Older ones may have a
 * parent whose id was reused.
 */
const listScript = `$start = (Get-Process -Id ${process.pid}).StartTime
Get-CimInstance Win32_Process | Where-Object { $_.CreationDate -ge $start } |
  ForEach-Object { "$($_.ProcessId) $($_.ParentProcessId)" }`;

/** Ends the processes that the program has left behind on Windows. */
function killChildren(done) {
  const encoded = Buffer.from(listScript, 'utf16le').toString('base64');
  const listArgs = ['-NoProfile', '-NonInteractive', '-EncodedCommand', encoded];
  execFile('powershell', listArgs, { windowsHide: true, timeout: 20_000 }, (_error, output) => {
    const pairs = output.split('\n').map((line) => line.trim().split(/\s+/).map(Number));
    const family = new Set([program.pid]);
    for (let size = 0; size < family.size; ) {
      size = family.size;
      for (const [id, parent] of pairs) if (family.has(parent)) family.add(id);
    }
    family.delete(program.pid);
    for (const id of family) {
      try {
        process.kill(id, 'SIGKILL');
      } catch {
        // It has already ended.
      }
    }
    done();
  });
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
  const exit = () => process.exit(code ?? 1);
  if (isWindows) return killChildren(exit);
  signalGroup('SIGKILL');
  exit();
});
program.stdin.on('error', () => {});
process.stdin.on('close', end).on('error', end).pipe(program.stdin);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, end);
