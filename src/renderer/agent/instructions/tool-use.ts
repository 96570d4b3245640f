// How a model is to use its tools, and where its files lie.

/** Stands before all other instructions as soon as there is any tool. */
export function buildToolUseCommunicationInstruction(): string {
  // Begins and ends with a line break, as the other sections do, so that they can be put one after
  // another without a separator.
  return `
## Tool-use Communication
Before calling one or more tools, write one short visible sentence that says what you will do next and why.
- Write it in the user's language. Keep it action-oriented and concise.
- Use one sentence for a batch of calls that form one action.
- You may skip it for trivial single-tool lookups such as reading, listing or searching.
`
}

/** For chats in which all code runs in the sandbox. */
export function buildWorkingDirectoryInstruction(
  sandboxDirectory: string | undefined,
  workingDirectories: readonly string[],
): string {
  // Empty when nothing was granted, so that no heading stands over an empty list. Otherwise it
  // starts with a line break, which leaves a blank line between the rules and this paragraph.
  const granted = workingDirectories.length
    ? `
The user selected these real directories for working-directory access (use their absolute paths):
${listPaths(workingDirectories)}
The host validates each binding before use. Accepted bindings allow structured file-tool writes without additional approval; rejected bindings follow the normal approval flow.
`
    : ''
  // An unknown sandbox path is not made up: the model only learns that there is such a directory,
  // and the rules on relative paths hold all the same. The granted directories come last because
  // the template ends right behind them.
  return `
## Working Directory & File Paths
${sandboxDirectory ? `Your sandbox working directory is: ${asShown(sandboxDirectory)}` : 'You have a sandbox working directory.'}
- Inside the working directory prefer relative paths. They resolve from the working directory at the start of each tool call.
- Use absolute paths for targets outside of it, including directories that the user granted, and prefer the structured file tools over shell code for such host paths.
- code_execution already starts in the working directory. Do not begin with a change of directory.
- On Windows prefer PowerShell. It accepts native paths and starts in the working directory, so no Set-Location is needed. Use Bash only for POSIX-specific scripts.
- In Bash on Windows use Unix syntax and forward slashes, never a backslash path: Git Bash takes "C:/Users/name/...", WSL "/mnt/c/Users/name/...". Use relative paths for targets inside the working directory and the structured tools for those outside.
- In Bash "~" and "$HOME" mean the working directory. In PowerShell use relative paths or "$PWD".
- Paths such as "/home/user" or "/root" do not exist.
- Prefer write_file and edit_file over writing files through code.
${granted}`
}

/** For chats in which commands run through `run_command`. */
export function buildRunCommandFileProcessingInstruction(
  platform: string,
  sandboxDirectory: string | undefined,
  workingDirectories: readonly string[],
): string {
  // Unlike the paragraph in the function above, this one has no line break at its end. It is set
  // directly behind the sandbox path, and the template supplies the break before the next rule.
  const granted = workingDirectories.length
    ? `\nUser-selected working directories:\n${listPaths(workingDirectories)}`
    : ''
  // Only "win32" gets PowerShell; any other platform name gets Bash. The two texts differ in more
  // than syntax: on Windows commands are said to run on the host at once, elsewhere in the sandbox
  // first, with the host as a second step. This only tells the model what to expect and selects no
  // shell, so it has to change together with the tool.
  const shell =
    platform === 'win32'
      ? 'run_command executes PowerShell on the host under the session approval policy. Use PowerShell syntax and native Windows paths; Bash is unavailable.'
      : 'run_command executes Bash in the file sandbox first. Use Bash syntax and request a host retry only after a real sandbox failure.'
  // The sandbox path is named even when commands start elsewhere, because a later rule tells the
  // model to pass it as the workdir for uploaded files. An undefined or empty path shows the
  // placeholder.
  return `
## Working Directory & File Processing
Sandbox working directory: ${sandboxDirectory ? asShown(sandboxDirectory) : '(created when first needed)'}${granted}
- ${shell}
- Commands start in the selected working directory. Do not begin with a change of directory.
- Prefer write_file and edit_file for files. For reusable Node.js work write a script file and run it with node through run_command.
- Use read_file for sandbox files and for absolute user paths that were given explicitly, and create_download to deliver generated files.
- Notes on uploaded files may name code_execution. This session has run_command in its place, which starts elsewhere when a directory was selected: pass the sandbox working directory as its workdir.
- Do not assume that Python, extra packages or package installation are available.
`
}

/** Models write paths with "/" on every system. */
export const asShown = (path: string) => path.replaceAll('\\', '/')

/**
 * Puts no line break after the last path; callers add what they need. `D:\project` becomes "-
 * D:/project". An empty list would give an empty string, which is why callers check the length
 * before they write a heading.
 */
const listPaths = (paths: readonly string[]) => paths.map(path => `- ${asShown(path)}`).join('\n')
