/**
 * Splits a command line into a program and its arguments. A line that begins with a path is not
 * split, because folder names may contain spaces.
 */
export function parseCommandLine(text: string): { command: string; args: string[] } {
  const command = text.trim();
  const [program = '', ...args] = command.split(/\s+/);
  const hasArguments = !/[\\/]/.test(program) || args[0]?.startsWith('-');
  return hasArguments ? { command: program, args } : { command, args: [] };
}
