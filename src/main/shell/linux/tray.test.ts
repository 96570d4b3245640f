// A panel in small stands in for the desktop's: it takes the icon, reads its menu and clicks.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { Message, type MessageBus, sessionBus } from '@jellybrick/dbus-next'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { findProgram } from '../../../../scripts/chromium.mjs'
import type { Tray } from '../shell'
import { createTray } from './tray'

const available = findProgram('dbus-daemon')

describe.skipIf(!available)('the tray icon (needs dbus-daemon)', () => {
  let daemon: ChildProcess
  let panel: MessageBus
  let tray: Tray
  let item = ''
  const done: string[] = []

  beforeAll(async () => {
    daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    const [address] = await once(daemon.stdout!, 'data')
    process.env.DBUS_SESSION_BUS_ADDRESS = String(address).trim()
    panel = sessionBus()
    await panel.requestName('org.kde.StatusNotifierWatcher', 0)
    panel.addMethodHandler(call => {
      if (call.member !== 'RegisterStatusNotifierItem') return false
      item = String(call.body[0])
      panel.send(Message.newMethodReturn(call, '', []))
      return true
    })
    tray = await createTray({
      icon: 'assets/icon.png',
      tooltip: 'Parlane',
      menu: [
        { label: '显示/隐藏', key: 'Ctrl+Alt+Space', run: () => done.push('toggle') },
        { label: 'Exit', run: () => done.push('quit') },
      ],
      doubleClick: () => done.push('double click'),
    })
  })
  afterAll(async () => {
    tray?.destroy()
    panel?.disconnect()
    daemon.kill()
    await once(daemon, 'exit')
  })

  const ask = async (path: string, name: string, signature = '', ...body: unknown[]) => {
    const [, methodInterface, member] = /^(.+)\.(\w+)$/.exec(name)!
    const call = new Message({ destination: item, path, interface: methodInterface, member, signature, body })
    return (await panel.call(call))?.body as any
  }

  test('shows itself to the panel', async () => {
    const [properties] = await ask(
      '/StatusNotifierItem',
      'org.freedesktop.DBus.Properties.GetAll',
      's',
      'org.kde.StatusNotifierItem',
    )
    expect(properties.Title.value).toBe('Parlane')
    const [[width, height, pixels]] = properties.IconPixmap.value
    expect([width, height, pixels.length]).toEqual([128, 128, 128 * 128 * 4])
  })

  test('has a menu whose lines act', async () => {
    const [, [, , lines]] = await ask('/Menu', 'com.canonical.dbusmenu.GetLayout', 'iias', 0, -1, [])
    expect(lines.map((line: any) => line.value[1].label.value)).toEqual(['显示/隐藏', 'Exit'])
    expect(lines[0].value[1].shortcut.value).toEqual([['Control', 'Alt', 'Space']])
    const { Variant } = await import('@jellybrick/dbus-next')
    for (const id of [1, 2])
      await ask('/Menu', 'com.canonical.dbusmenu.Event', 'isvu', id, 'clicked', new Variant('s', ''), 0)
    expect(done.splice(0)).toEqual(['toggle', 'quit'])
  })

  test('tells a double click from a single one', async () => {
    await ask('/StatusNotifierItem', 'org.kde.StatusNotifierItem.Activate', 'ii', 0, 0)
    expect(done).toEqual([])
    await ask('/StatusNotifierItem', 'org.kde.StatusNotifierItem.Activate', 'ii', 0, 0)
    expect(done).toEqual(['double click'])
  })
})
