/*
 * Writes the two prompt sections on skills: which ones there are and how their commands run, and
 * how a new one is installed. Both builders look up their wording by `runs` in a table of
 * functions, then call the entry with the situation. The tables stand below the builders, which
 * works because they are read only when a builder is called. Nothing here runs or permits a
 * command; the text has to agree with the tools and rights that the chat really has.
 */
import { asShown } from './tool-use'

/**
 * Only name and description reach the prompt. The full instructions stay out until the model asks
 * for them with load_skill, which keeps the list short.
 */
export interface SkillSummary {
  name: string
  description: string
  /** It came with the program. */
  isBuiltin: boolean
}

export interface SkillToolsSituation {
  /** Only those that the user has enabled. */
  skills: readonly SkillSummary[]
  /** What runs a skill's commands: "host" is `run_command`, "legacy" is `user_exec` of chats that began with it. */
  runs: 'host' | 'legacy'
  /**
   * Adds a sentence on approval and grants nothing by itself.
   */
  hasFullAccess: boolean
  /** The first of those that the user granted. */
  workingDirectory?: string
}

export interface InstallSituation {
  /**
   * Taken from the other type, so that a new way to run commands has to be given a text in both
   * tables before this compiles.
   */
  runs: SkillToolsSituation['runs']
  /** Where the chat's room is or will be. */
  sandboxDirectory?: string
}

export function buildSkillToolsInstruction(situation: SkillToolsSituation): string {
  const { skills, runs } = situation
  // With no skills the section still appears and says so, as the part on running commands applies
  // to other work too.
  const available = skills.length
    ? `
### Available Skills
${skills.map(({ name, description }) => `- **${name}**: ${description}`).join('\n')}

When the user's request matches a skill's purpose, call load_skill to load its full instructions before proceeding.
Loading a skill activates agent mode.
`
    : '\nNo skills are currently enabled.\n'
  return `
## Skills
You have access to skills that can extend your capabilities.
${available}${RUNNING[runs](situation)}`
}

/** Only for chats that have a room in which a skill can be prepared. */
export const buildInstallSkillInstruction = (situation: InstallSituation) => INSTALLING[situation.runs](situation)

const RUNNING: Record<SkillToolsSituation['runs'], (situation: SkillToolsSituation) => string> = {
  // The optional sentences bring their own leading line break, so a missing one leaves no blank
  // line behind.
  host: ({ workingDirectory, hasFullAccess }) => `
### Running Commands
Use run_command for project commands and for commands that loaded skills require. It runs in the sandbox first where confinement is available, and applies the session approval policy before anything runs on the host.${workingDirectory ? `\nThe default workdir is ${asShown(workingDirectory)}.` : ''}${hasFullAccess ? '\nFull Access is enabled, so commands run without per-command approval.' : ''}
`,

  // Here the place where commands start is told in either case, since without a granted directory
  // it is the home directory and relative paths would mean something else.
  legacy: ({ workingDirectory, hasFullAccess }) => `
### Running Commands in User Environment
user_exec runs commands in the user's real environment with full system access. It is privileged.
- Use it when a task needs the real environment, not only for skills, and also when a loaded skill says to run a host command.
- Prefer code_execution in the sandbox for file processing, data analysis, downloads and other work that does not need the host.
- Without Full Access every command is still subject to the host approval policy and may pause.
- It runs PowerShell on Windows and Bash on macOS and Linux. On Windows write PowerShell syntax, with line breaks or ";" in place of "&&", so that Windows PowerShell 5.1 accepts it too. Never call PowerShell from Bash or put a Windows path into Bash.
${
  workingDirectory
    ? `user_exec already starts in the first user-granted working directory: ${asShown(workingDirectory)}. Use relative paths there and do not change the directory.`
    : 'Without a user-granted working directory, user_exec starts in the user home directory.'
}${hasFullAccess ? '\nFull Access is enabled, so user_exec commands run without per-command approval.' : ''}
`,
}

const INSTALLING: Record<InstallSituation['runs'], (situation: InstallSituation) => string> = {
  // Without a path the text points to a directory "shown above", so the section that names the
  // sandbox directory must come earlier in the prompt.
  host: ({ sandboxDirectory }) => `
### Installing Skills
Use run_command with its workdir set to ${sandboxDirectory ? asShown(sandboxDirectory) : 'the internal sandbox working directory shown above'} to download and unpack the skill files. Keep the prepared folder beneath that sandbox root, make sure that it holds a valid SKILL.md, then call install_skill with that path. Working directories that the user granted are not valid staging roots.
`,
  // Needs nothing from the situation: code_execution already starts in the sandbox directory, so
  // no path has to be named.
  legacy: () => `
### Installing Skills
Use code_execution to download and unpack the skill files, make sure that the folder holds a valid SKILL.md, then call install_skill.
`,
}
