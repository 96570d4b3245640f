// What interpreters get on their standard input, so that no code stands in a command line.

export type ScriptLanguage = 'node' | 'bash' | 'powershell'

/** A text as one word of a POSIX shell. */
export const shellQuote = (text: string) => `'${text.replaceAll("'", String.raw`'\''`)}'`

interface BashHelpers {
  /** What "node" means where people have none of their own. */
  node?: string
  /** Lets "cd" take folders as Windows writes them. */
  windowsCd?: boolean
}

export function buildSandboxStdinScript(code: string, language: ScriptLanguage, helpers: BashHelpers = {}): string {
  if (language === 'node') return code
  if (language === 'powershell') return buildPowerShellStdinScript(code)
  const stopsReading = STOPS_READING.test(code)
  const beginning = [
    helpers.node && `command -v node >/dev/null || node() { ${shellQuote(helpers.node)} "$@"; }`,
    helpers.windowsCd && WINDOWS_CD,
    !stopsReading && 'set -o pipefail',
  ].filter(Boolean)
  const end = stopsReading ? [END_WITH_PIPELINE] : []
  // Bash reads the whole group before it runs any of it, and its commands don't read the rest of the script.
  return [...beginning, '{', ':', code, '', ...end, '} </dev/null\n'].join('\n')
}

/**
 * `npm test | tail && git push` pushes nothing when tests have failed. But `git log | head` is no failure, though git is
 * stopped (141) once "head" has read enough, nor is "yes", which only ends so: with "pipefail" what follows "&&" would not
 * run.
 */
const STOPS_READING = /\byes\b[^|;&\n]*\||\|&?\s*(head\b|[ef]?grep(\s[^|;&\n]*)?\s--?\w*[qm]|sed\s[^|;&\n]*\dq)/

/** In place of that option: at least a script that ends with a failed pipeline has failed. */
const END_WITH_PIPELINE = `ended=("$?" "\${PIPESTATUS[@]}")
if [ "\${ended[0]}\${ended[\${#ended[@]} - 1]}" = 00 ]; then
  for code in "\${ended[@]}"; do [ "$code" = 0 ] || [ "$code" = 141 ] || ended=("$code"); done
fi
(exit "\${ended[0]}")` // in a shell of its own: a login shell would run ".bash_logout"

const WINDOWS_CD = String.raw`cd() {
  if [ $# -eq 1 ] && [[ $1 =~ ^[A-Za-z]:[/\\] ]]; then
    if command -v cygpath >/dev/null; then builtin cd "$(cygpath -u "$1")"; return; fi
    if command -v wslpath >/dev/null; then builtin cd "$(wslpath -u "$1")"; return; fi
  fi
  builtin cd "$@"
}`

/** For `POWERSHELL_STDIN_ARGS`. `node` is the program that the code gets under this name where people have none. */
export function buildPowerShellStdinScript(code: string, node?: string): string {
  return [...UTF8, ...(node ? [powerShellNode(node), ''] : []), code, ''].join('\n')
}

const UTF8 = [
  '[Console]::InputEncoding = [System.Text.UTF8Encoding]::new($false)',
  '[Console]::OutputEncoding = [System.Text.UTF8Encoding]::new($false)',
  '$OutputEncoding = [Console]::OutputEncoding',
]

/** A failed call ends the whole script with its exit code, which `POWERSHELL_STDIN_ARGS` takes out of the exception. */
const powerShellNode = (
  program: string,
) => `if (-not (Get-Command node -ErrorAction SilentlyContinue)) { function node {
  & '${program.replaceAll("'", "''")}' @args
  $code = $LASTEXITCODE
  $global:LASTEXITCODE = $code
  if ($code -ne 0) {
    $failure = [System.Exception]::new('Bundled node process failed')
    $failure.Data['ParlaneNodeExitCode'] = $code
    throw $failure
  }
} }`

/** Lets PowerShell run a script from its standard input and end with its exit code. */
export const POWERSHELL_STDIN_ARGS: readonly string[] = [
  '-NoLogo',
  '-NoProfile',
  '-NonInteractive',
  '-Command',
  [
    ...UTF8,
    "$script = [ScriptBlock]::Create([Console]::In.ReadToEnd() + [char]10 + '$global:ParlaneSucceeded = $?')",
    '$global:LASTEXITCODE = 0',
    '$global:ParlaneSucceeded = $false',
    "try { & $script } catch { $code = $_.Exception.Data['ParlaneNodeExitCode']; if ($code -is [int]) { exit $code }; throw }",
    'if ($global:ParlaneSucceeded) { exit 0 }',
    'if ($LASTEXITCODE -is [int] -and $LASTEXITCODE -ne 0) { exit $LASTEXITCODE }',
    'exit 1',
  ].join('; '),
]
