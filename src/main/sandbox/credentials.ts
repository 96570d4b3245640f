// Where the keys and passwords of the user lie. What a model reads may go anywhere, so no command in its room and no file
// tool reads them, but for a folder in there that people chose for the chat.
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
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

/** Those that are there, free of links. */
export const listCredentials = (): string[] =>
  CREDENTIALS.map(name => join(homedir(), name))
    .filter(path => existsSync(path))
    .map(safeRealpathSync)

/** The place must be free of links. Where capitals count, one that differs in them only is closed too. */
export function isCredential(place: string, chosen: readonly string[] = []): boolean {
  const closed = listCredentials().find(path => isInside(path.toLowerCase(), place.toLowerCase()))
  return closed !== undefined && !chosen.some(folder => isInside(closed, folder) && isInside(folder, place))
}
