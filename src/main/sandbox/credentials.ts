// Where the keys and passwords of the user lie. What a model reads may go anywhere, so no command in its room and no file
// tool reads them, but for a folder in there that people chose for the chat.
import { existsSync, readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setsCredentials } from '../commands/without-credentials'
import { isInside, safeRealpathSync } from './write-grants'

/** Below the home folder. */
const CREDENTIALS: readonly string[] = [
  ...['.ssh', '.gnupg', '.aws', '.config/gh', '.kube', '.npmrc', '.netrc', '.docker', '.config/gcloud'],
  ...['.git-credentials', '.config/git/credentials', '.azure', '.pypirc', '.cargo/credentials.toml', '.pgpass'],
  ...['.cargo/credentials', '.gem/credentials', '.local/share/gem/credentials', '.config/containers/auth.json'],
  ...['.composer/auth.json', '.config/composer/auth.json', '.config/glab-cli', '.config/hub', '.vault-token'],
  ...['.terraform.d/credentials.tfrc.json', '.config/doctl', '.config/rclone', '.s3cfg', '.boto', '.fly', '.oci'],
  ...[
    '.my.cnf',
    '.mylogin.cnf',
    '.cache/huggingface/token',
    '.kaggle',
    '.config/sops',
    '.config/op',
    '.config/Bitwarden',
  ],
  // What people have typed into their shells, passwords and keys included
  ...['.bash_history', '.zsh_history', '.local/share/fish/fish_history', '.mysql_history', '.psql_history'],
  // What others have written to them
  ...['.config/Signal', '.config/Slack', '.config/discord', '.config/Element', '.config/evolution'],
  ...['.local/share/evolution', '.local/share/TelegramDesktop'],
  // Sign-ins of other agents
  ...['.claude/.credentials.json', '.codex/auth.json', '.gemini/oauth_creds.json', '.config/github-copilot'],
  // What the system and people's password managers keep
  ...['.local/share/keyrings', '.local/share/kwalletd', '.password-store', 'Library/Keychains'],
  // Browsers and mail: whoever has their cookies is signed in wherever the user is
  ...['.mozilla', '.config/mozilla', '.thunderbird', 'snap/firefox', 'snap/chromium', 'snap/thunderbird'],
  ...['org.mozilla.firefox', 'org.mozilla.Thunderbird', 'com.google.Chrome', 'org.chromium.Chromium'].map(
    name => `.var/app/${name}`,
  ),
  ...['google-chrome', 'chromium', 'BraveSoftware', 'microsoft-edge', 'vivaldi', 'opera'].map(
    name => `.config/${name}`,
  ),
  ...['Google/Chrome', 'Chromium', 'BraveSoftware', 'Microsoft Edge', 'Vivaldi', 'Firefox'].map(
    name => `Library/Application Support/${name}`,
  ),
  ...['Library/Safari', 'Library/Cookies', 'Library/Thunderbird'],
  ...['Google/Chrome', 'Chromium', 'BraveSoftware', 'Microsoft/Edge', 'Vivaldi'].map(name => `AppData/Local/${name}`),
  ...['Mozilla', 'Thunderbird', 'Microsoft/Credentials', 'Microsoft/Protect'].map(name => `AppData/Roaming/${name}`),
]

/** Closed only while they set keys, as services tell people to do there: all else in them is harmless and useful. */
const SHELL_FILES: readonly string[] = [
  ...['.profile', '.bashrc', '.bash_profile', '.bash_login', '.zshrc', '.zshenv', '.zprofile', '.zlogin'],
  ...['.config/fish/config.fish', '.xprofile', '.secrets', '.env'],
]

/** Those that are there, free of links. */
export function listCredentials(): string[] {
  const find = (names: readonly string[]) => names.map(name => join(homedir(), name)).filter(path => existsSync(path))
  return [...find(CREDENTIALS), ...find(SHELL_FILES).filter(setsKeys)].map(safeRealpathSync)
}

/** By their paths, with the time of the last change. */
const shellFiles = new Map<string, { changed: number; setsKeys: boolean }>()

/** One that can't be read counts as harmless: a command can't read it either. */
function setsKeys(path: string): boolean {
  try {
    const { mtimeMs: changed, size } = statSync(path)
    const known = shellFiles.get(path)
    if (known?.changed === changed) return known.setsKeys
    const sets = size <= LONGEST_SHELL_FILE && setsCredentials(readFileSync(path, 'utf8'))
    shellFiles.set(path, { changed, setsKeys: sets })
    return sets
  } catch {
    return false
  }
}

const LONGEST_SHELL_FILE = 1024 * 1024

/** The place must be free of links. Where capitals count, one that differs in them only is closed too. */
export function isCredential(place: string, chosen: readonly string[] = []): boolean {
  const closed = listCredentials().find(path => isInside(path.toLowerCase(), place.toLowerCase()))
  return closed !== undefined && !chosen.some(folder => isInside(closed, folder) && isInside(folder, place))
}
