import { type HelperProgram, startHelper } from './helperProgram';

/** Says that it has begun, and goes on until its input ends. */
const wait = ['sh', '-c', 'echo awake; exec cat'];

const onWindows = `
Add-Type -Namespace Tolva -Name Power -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
[void][Tolva.Power]::SetThreadExecutionState([uint32]2147483649)
'awake'
[void][Console]::In.ReadToEnd()`;

const programs: Partial<Record<NodeJS.Platform, [command: string, args: string[]]>> = {
  darwin: ['caffeinate', ['-is', ...wait]],
  win32: [
    'powershell',
    ['-NoProfile', '-EncodedCommand', Buffer.from(onWindows, 'utf16le').toString('base64')],
  ],
};

/** Keeps this computer from falling asleep until the program is stopped. */
export function keepAwake(platform = process.platform): Promise<HelperProgram> {
  const [command, args] = programs[platform] ?? [
    'systemd-inhibit',
    ['--what=idle:sleep', '--who=Tolva', '--why=Tolva can be reached', ...wait],
  ];
  return startHelper(command, args, /^awake/m);
}
