import { type BackgroundProgram, startBackgroundProgram } from './backgroundProgram';

/** Prints a line when it starts, and runs until its input ends. */
const waitForEndOfInput = ['sh', '-c', 'echo awake; exec cat'];

const windowsScript = `
Add-Type -Namespace Tolva -Name Power -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
[void][Tolva.Power]::SetThreadExecutionState([uint32]2147483649)
'awake'
[void][Console]::In.ReadToEnd()`;

const programs: Partial<Record<NodeJS.Platform, [command: string, args: string[]]>> = {
  darwin: ['caffeinate', ['-is', ...waitForEndOfInput]],
  win32: [
    'powershell',
    ['-NoProfile', '-EncodedCommand', Buffer.from(windowsScript, 'utf16le').toString('base64')],
  ],
};

/** Keeps this computer awake until the returned program is stopped. */
export function keepAwake(platform = process.platform): Promise<BackgroundProgram> {
  const [command, args] = programs[platform] ?? [
    'systemd-inhibit',
    ['--what=idle:sleep', '--who=Tolva', '--why=Tolva can be reached', ...waitForEndOfInput],
  ];
  return startBackgroundProgram(command, args, /^awake/m);
}
