// Programs that stand in for MCP servers, some of them unruly, and what runs of them on this machine.
import { readdirSync, readFileSync } from 'node:fs'

/** Every server, and all that it starts, has this in its environment. */
export const MARK = `soak-${process.pid}`

/** Starts at once, or else is slow, leaves a program behind, or wants to stay when it is told to end. */
export const SERVER = `
[ "$TEMPER" = slow ] && sleep 0.$((RANDOM % 10))
if [ "$TEMPER" = forks ]; then setsid sleep 1000 & fi
[ "$TEMPER" = stays ] && trap '' TERM
id='"id":([0-9]+|"[^"]*")'
tools='{"tools":[{"name":"look","inputSchema":{"type":"object"}}]}'
greeting='{"protocolVersion":"2025-06-18","capabilities":{"tools":{}},"serverInfo":{"name":"soak","version":"1"}}'
while read -r line || { [ "$TEMPER" = stays ] && sleep .1; }; do
  [[ $line =~ $id ]] || continue
  answer='"error":{"code":-32601,"message":"Unknown"}'
  [[ $line == *'"initialize"'* ]] && answer='"result":'$greeting
  [[ $line == *'"tools/list"'* ]] && answer='"result":'$tools
  echo '{"jsonrpc":"2.0","id":'"\${BASH_REMATCH[1]}","$answer"'}'
done`

interface Process {
  pid: number
  command: string[]
  environment: string
}

/** Each is started as `bash -c SERVER NAME`. */
export const listServers = () => listProcesses().filter(({ command }) => command[2] === SERVER)

export function checkThatNoneIsLeft(): void {
  const left = listProcesses().map(({ command }) => command.join(' '))
  if (left.length) throw new Error(`After quitting still run: ${left.join('\n')}`)
}

/** All that our servers are and have started. */
function listProcesses(): Process[] {
  const processes = readdirSync('/proc').flatMap(name => {
    try {
      const read = (file: string) => readFileSync(`/proc/${name}/${file}`, 'utf8')
      return { pid: Number(name), command: read('cmdline').split('\0'), environment: read('environ') }
    } catch {
      return [] // no process, or one that has just ended
    }
  })
  return processes.filter(({ environment }) => environment.includes(MARK))
}
