// Finds PowerShell and Bash on Windows, where neither has a fixed place. Each candidate is tried before it is taken.
import { execFile } from 'node:child_process'
import { win32 } from 'node:path'
import { POWERSHELL_STDIN_ARGS } from './scripts'

/**
 * How to start a shell that answered its probe. `kind` follows from where it was found or from its
 * file name, not from what it says about itself.
 */
export interface ShellResolution {
  kind: 'pwsh' | 'windows-powershell' | 'git-bash' | 'path-bash' | 'wsl'
  /** Always a full path: a bare name could start a program that lies in the current folder. */
  cmd: string
  /** Stand before all others. */
  args: readonly string[]
}

/** Gives the output of a program that ended well in time, or null. */
export type Probe = (program: string, args: readonly string[], timeLimit?: number) => Promise<Buffer | null>

/**
 * PowerShell gets ten seconds to answer, where other programs get the three that `runHidden`
 * allows by default.
 */
const POWERSHELL_PROBE_TIMEOUT = 10_000
const POWERSHELL_PROBE_ARGS = ['-NoLogo', '-NoProfile', '-NonInteractive', '-Command', 'exit 0']
/**
 * Together with `CHOSEN`, the variables that steer a search. They form part of the key under which
 * a result is kept, so a variable that the search starts to read belongs here too; otherwise a
 * change to it would go unnoticed.
 */
const PLACES = [
  'ProgramW6432',
  'ProgramFiles',
  'ProgramFiles(x86)',
  'SystemRoot',
  'LOCALAPPDATA',
  'USERPROFILE',
  'PATH',
]
const CHOSEN = ['PARLANE_POWERSHELL_PATH', 'PARLANE_GIT_BASH_PATH']

export class WindowsShells {
  /**
   * Holds promises rather than results, so that a search still under way can be shared.
   */
  private readonly found = new Map<string, Promise<ShellResolution | null>>()

  /**
   * The environment is kept by reference and read anew on each call, which is how later changes to
   * it take effect.
   */
  constructor(
    private readonly probe: Probe = runHidden,
    private readonly environment: NodeJS.ProcessEnv = process.env,
    private readonly getCurrentFolder = () => process.cwd(),
  ) {}

  resolveWindowsPowerShell(): Promise<ShellResolution | null> {
    return this.remember('powershell', () => this.findPowerShell())
  }

  resolveWindowsBash(): Promise<ShellResolution | null> {
    return this.remember('bash', () => this.findBash())
  }

  /** Shares a search that runs and a shell that was found, as long as nothing changes where shells are looked for. */
  private remember(name: string, find: () => Promise<ShellResolution | null>): Promise<ShellResolution | null> {
    const surroundings = [...CHOSEN, ...PLACES].map(place => this.environment[place] ?? '')
    // The separator keeps neighbouring values apart: without it "ab" and "c" would give the same
    // key as "a" and "bc". The current folder belongs to the key because programs found in it are
    // left out.
    const key = [name, ...surroundings, this.getCurrentFolder()].join('\0')
    const known = this.found.get(key)
    if (known) return known
    const search = find()
    // Nothing is awaited between the lookup and this line, so two calls in a row cannot both start
    // a search.
    this.found.set(key, search)
    void search.then(shell => shell || this.found.delete(key)) // people may install one
    return search
  }

  /**
   * Goes from the most to the least wanted: the chosen program, PowerShell 7 in its usual folders,
   * `pwsh.exe` on the search path, then Windows PowerShell in the system folder and on the path.
   * The first that runs wins.
   */
  private async findPowerShell(): Promise<ShellResolution | null> {
    const { PARLANE_POWERSHELL_PATH: chosen, ProgramW6432, ProgramFiles } = this.environment
    // `ProgramW6432` names the 64-bit folder even for a 32-bit process. Often both variables and
    // the default are the same folder, and the set keeps it from being probed twice.
    const folders = new Set([ProgramW6432, ProgramFiles, 'C:\\Program Files'].filter(folder => folder !== undefined))
    const known = [...folders].filter(Boolean).map(folder => win32.join(folder, 'PowerShell', '7', 'pwsh.exe'))
    // Functions rather than lists, so that `where.exe` is started only once all earlier candidates
    // have failed.
    const candidates = [
      () => (chosen ? [chosen] : []),
      () => known,
      async () => (await this.findWindowsExecutables('pwsh.exe')).slice(0, 1),
      () => [this.inSystem('WindowsPowerShell', 'v1.0', 'powershell.exe')],
      async () => (await this.findWindowsExecutables('powershell.exe')).slice(0, 1),
    ]
    for (const list of candidates) {
      for (const cmd of await list()) {
        // Only null means failure. `exit 0` prints nothing, and the empty buffer that results
        // still counts as true.
        if (!(await this.probe(cmd, POWERSHELL_PROBE_ARGS, POWERSHELL_PROBE_TIMEOUT))) continue
        const kind = win32.basename(cmd).toLowerCase() === 'pwsh.exe' ? 'pwsh' : 'windows-powershell'
        return { kind, cmd, args: POWERSHELL_STDIN_ARGS }
      }
    }
    return null
  }

  /**
   * Prefers the Bash that comes with Git, then the first `bash.exe` on the search path, and last
   * the one inside an installed Linux distribution.
   */
  private async findBash(): Promise<ShellResolution | null> {
    const gitBash = await this.findGitBash()
    if (gitBash) return { kind: 'git-bash', cmd: gitBash, args: [] }
    const [bash] = await this.findWindowsExecutables('bash.exe')
    if (bash && (await this.probe(bash, ['--version']))) {
      // The `bash.exe` in the system folder is a way into WSL, so it gets that kind although it
      // was found on the path. For example, `C:\Windows\System32\bash.exe` becomes `wsl`, and
      // `D:\bash.exe` becomes `path-bash`.
      const isSystems = /\\windows\\(system32|sysnative)\\bash\.exe$/.test(win32.normalize(bash).toLowerCase())
      return { kind: isSystems ? 'wsl' : 'path-bash', cmd: bash, args: [] }
    }
    const wsl = this.inSystem('wsl.exe')
    return (await this.hasInstalledWslDistribution(wsl)) ? { kind: 'wsl', cmd: wsl, args: ['bash'] } : null
  }

  private async findGitBash(): Promise<string | null> {
    const { PARLANE_GIT_BASH_PATH: chosen, LOCALAPPDATA, USERPROFILE } = this.environment
    const { ProgramFiles = 'C:\\Program Files', 'ProgramFiles(x86)': older = 'C:\\Program Files (x86)' } =
      this.environment
    const folders = [
      win32.join(ProgramFiles, 'Git'),
      win32.join(older, 'Git'),
      ...(LOCALAPPDATA ? [win32.join(LOCALAPPDATA, 'Programs', 'Git')] : []),
      ...(USERPROFILE ? [win32.join(USERPROFILE, 'scoop', 'apps', 'git', 'current')] : []),
    ]
    const besideGit = async () =>
      (await this.findWindowsExecutables('git.exe')).flatMap(git =>
        [['bash.exe'], ['..', 'bin', 'bash.exe'], ['..', 'usr', 'bin', 'bash.exe']].map(names =>
          win32.join(win32.dirname(git), ...names),
        ),
      )
    const known = folders.map(folder => win32.join(folder, 'bin', 'bash.exe'))
    for (const list of [() => (chosen ? [chosen] : []), () => known, besideGit]) {
      for (const cmd of await list()) if (await this.probe(cmd, ['--version'])) return cmd
    }
    return null
  }

  /**
   * `wsl.exe` can be there without any Linux to run, so only a name in its list counts.
   */
  private async hasInstalledWslDistribution(wsl: string): Promise<boolean> {
    const output = await this.probe(wsl, ['--list', '--quiet'])
    if (!output) return false
    // UTF-16 shows by its byte order mark, or by a zero as second byte: "D" is stored as 44 00.
    // Read as UTF-8, those zeros would count as text.
    const isUtf16 = (output[0] === 0xff && output[1] === 0xfe) || output[1] === 0
    return /[^\s\uFEFF]/.test(output.toString(isUtf16 ? 'utf16le' : 'utf8'))
  }

  /** Full paths in the order of the system's search, but none in the current folder, where anybody may have put it. */
  private async findWindowsExecutables(name: string): Promise<string[]> {
    const output = await this.probe(this.inSystem('where.exe'), [name])
    const current = win32.resolve(this.getCurrentFolder()).toLowerCase()
    // The closing backslash on both sides makes whole folder names compare: with `C:\work` as
    // current folder, `C:\work\pwsh.exe` is dropped, as is anything deeper, but
    // `C:\workshop\pwsh.exe` stays. A drive root already ends in one, so that is cut off first. A
    // failed search gives an empty list.
    return (output?.toString() ?? '')
      .split('\n')
      .map(line => line.trim())
      .filter(path => path && !`${win32.resolve(path).toLowerCase()}\\`.startsWith(`${current.replace(/\\$/, '')}\\`))
  }

  private inSystem(...names: string[]): string {
    return win32.join(this.environment.SystemRoot ?? 'C:\\Windows', 'System32', ...names)
  }
}

/**
 * A program that can't start, exits with another code than 0 or runs out of time ends up as null,
 * so the promise never rejects for these. The output stays raw bytes because its encoding isn't
 * known yet.
 */
const runHidden: Probe = (program, args, timeLimit = 3000) =>
  new Promise(resolve => {
    const options = { timeout: timeLimit, windowsHide: true, encoding: 'buffer' as const }
    execFile(program, args, options, (error, output) => resolve(error ? null : output))
  })

/**
 * One instance for all who import it, so they share what was found.
 */
export const windowsShells = new WindowsShells()
