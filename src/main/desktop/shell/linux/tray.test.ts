import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { findProgram } from '../../../../../scripts/chromium.mjs'
import { type Panel, startPanel } from '../../../../../tests/app/panel'
import type { Tray } from '../shell'
import { createTray } from './tray'

const available = findProgram('dbus-daemon')

describe.skipIf(!available)('the tray icon (needs dbus-daemon)', () => {
  let panel: Panel
  let tray: Tray
  const done: string[] = []

  beforeAll(async () => {
    panel = await startPanel()
    // Must come before createTray, which finds the session bus through the environment.
    Object.assign(process.env, panel.env)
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
    // Either may be undefined if the start failed half-way.
    tray?.destroy()
    await panel?.stop()
  })

  test('shows itself to the panel', async () => {
    const [properties] = await panel.ask(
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
    // The answer is a revision and the root entry; that entry holds its id, its properties and its
    // children.
    const [, [, , lines]] = await panel.ask('/Menu', 'com.canonical.dbusmenu.GetLayout', 'iias', 0, -1, [])
    expect(lines.map((line: any) => line.value[1].label.value)).toEqual(['显示/隐藏', 'Exit'])
    expect(lines[0].value[1].shortcut.value).toEqual([['Control', 'Alt', 'Space']])
    // Lines count from 1, as 0 is the menu itself.
    for (const line of [1, 2]) await panel.choose(line)
    // The splice also empties the list, which the next test relies on.
    expect(done.splice(0)).toEqual(['toggle', 'quit'])
  })

  test('tells a double click from a single one', async () => {
    await panel.ask('/StatusNotifierItem', 'org.kde.StatusNotifierItem.Activate', 'ii', 0, 0)
    expect(done).toEqual([])
    // Has to follow the first call within the 500 ms that the tray allows between two clicks.
    await panel.ask('/StatusNotifierItem', 'org.kde.StatusNotifierItem.Activate', 'ii', 0, 0)
    expect(done).toEqual(['double click'])
  })

  test('knows whether anybody shows it', async () => {
    expect(await tray.isShown()).toBe(true)
    await panel.leave()
    expect(await tray.isShown()).toBe(false)
  })
})
