import { execFileSync } from 'node:child_process'

/** Ends the browser of the program that uses this folder, without a warning. */
export function killBrowser(userData: string): void {
  const processes = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' }).split('\n')
  const browser = processes.find(line => line.includes(`--user-data-dir=${userData}/`) && !line.includes('--type='))
  if (!browser) throw new Error('The browser is not there')
  process.kill(Number.parseInt(browser, 10), 'SIGKILL')
}
