/** A whole line, as descriptions of servers give it, is a program and its arguments. Where it begins
 * with a path, blanks may belong to its folders. */
export function readCommandLine(text: string): { command: string; args: string[] } {
  const command = text.trim();
  const [program = '', ...args] = command.split(/\s+/);
  const isLine = !/[\\/]/.test(program) || args[0]?.startsWith('-');
  return isLine ? { command: program, args } : { command, args: [] };
}
