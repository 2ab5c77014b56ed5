/**
 * What Windows makes of a text that is pasted into cmd.exe: the commands it runs, each with the arguments that
 * a C program finds. A model of the two sets of rules as far as quoting goes.
 */
export function windowsCommands(text: string, variables: Record<string, string> = {}): string[][] {
  const lines = text.split(/\r\n|\r|\n/).map(line => withVariables(line, variables));
  const commands: string[][] = [];
  while (lines.length) commands.push(...takeCommands(lines).map(splitArguments));
  return commands.filter(({ length }) => length);
}

/** At the prompt an unknown variable stays as it is written. Quotation marks make no difference. */
function withVariables(line: string, variables: Record<string, string>): string {
  let result = '';
  for (let i = 0; i < line.length; i++) {
    const end = line[i] === '%' ? line.indexOf('%', i + 1) : -1;
    const value = end > 0 ? variables[line.slice(i + 1, end).toUpperCase()] : undefined;
    result += value ?? line[i];
    if (value !== undefined) i = end;
  }
  return result;
}

/** Reads on while lines end with a caret. */
function takeCommands(lines: string[]): string[] {
  const commands = [''];
  let isQuoted = false;
  let line = lines.shift()!;
  const add = (character: string) => {
    commands[commands.length - 1] += character;
  };
  for (let i = 0; i < line.length; i++) {
    const character = line[i];
    if (character === '"') isQuoted = !isQuoted;
    if (isQuoted || !/[\^&|<>]/.test(character)) add(character);
    else if (character !== '^') commands.push('');
    else if (i + 1 < line.length) add(line[++i]);
    else {
      // The caret takes away the end of the line and protects what follows: of an empty line its own end.
      line = lines.shift() ?? '';
      i = 0;
      if (line) {
        add(line[0]);
      } else {
        add('\n');
        line = lines.shift() ?? '';
        i = -1;
      }
    }
  }
  return commands;
}

/** The rules of the C run-time library since 2008. */
function splitArguments(command: string): string[] {
  const found: string[] = [];
  const pattern = /(\\*)"|[ \t]|./gs;
  let argument: string | undefined;
  let isQuoted = false;
  for (let match = pattern.exec(command); match; match = pattern.exec(command)) {
    const [text, backslashes] = match;
    if (backslashes === undefined) {
      if (isQuoted || !/[ \t]/.test(text)) argument = (argument ?? '') + text;
      else if (argument !== undefined) {
        found.push(argument);
        argument = undefined;
      }
      continue;
    }
    argument = (argument ?? '') + backslashes.slice(0, backslashes.length / 2);
    if (backslashes.length % 2) {
      argument += '"';
    } else if (isQuoted && command[pattern.lastIndex] === '"') {
      argument += '"';
      pattern.lastIndex++;
    } else {
      isQuoted = !isQuoted;
    }
  }
  return argument === undefined ? found : [...found, argument];
}
