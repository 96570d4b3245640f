// A session bus with a panel in small, which takes the program's tray icon, reads its menu and clicks.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { Message, sessionBus, Variant } from '@jellybrick/dbus-next'

const WATCHER = 'org.kde.StatusNotifierWatcher'

export interface Panel {
  /** For the environment of a program. */
  env: { DBUS_SESSION_BUS_ADDRESS: string }
  /** Calls a method of the icon or its menu, once there is one, and gives the answer's values. */
  ask(path: string, method: string, signature?: string, ...body: unknown[]): Promise<any[]>
  /** Clicks on a line of the menu; the first is number 1. */
  choose(line: number): Promise<void>
  /** The desktop goes on without a panel. */
  leave(): Promise<void>
  stop(): Promise<void>
}

export async function startPanel(): Promise<Panel> {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [line] = await once(daemon.stdout, 'data')
  const address = String(line).trim()
  const bus = sessionBus({ busAddress: address })
  await bus.requestName(WATCHER, 0)
  let iconCame = (_name: string) => {}
  const icon = new Promise<string>(resolve => {
    iconCame = resolve
  })
  bus.addMethodHandler(call => {
    if (call.member === 'RegisterStatusNotifierItem') {
      iconCame(String(call.body[0]))
      bus.send(Message.newMethodReturn(call, '', []))
    } else if (call.member === 'Get' && call.body[1] === 'IsStatusNotifierHostRegistered') {
      bus.send(Message.newMethodReturn(call, 'v', [new Variant('b', true)]))
    } else return false
    return true
  })

  const ask: Panel['ask'] = async (path, method, signature = '', ...body) => {
    const [, methodInterface, member = ''] = /^(.+)\.(\w+)$/.exec(method) ?? []
    const call = new Message({ destination: await icon, path, interface: methodInterface, member, signature, body })
    return (await bus.call(call))?.body ?? []
  }
  return {
    env: { DBUS_SESSION_BUS_ADDRESS: address },
    ask,
    async choose(line) {
      await ask('/Menu', 'com.canonical.dbusmenu.Event', 'isvu', line, 'clicked', new Variant('s', ''), 0)
    },
    leave: async () => void (await bus.releaseName(WATCHER)),
    async stop() {
      bus.disconnect()
      daemon.kill()
      await once(daemon, 'exit')
    },
  }
}
