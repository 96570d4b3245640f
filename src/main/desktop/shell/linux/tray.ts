// The tray icon: a StatusNotifierItem with a menu, spoken directly over the session bus.
import { readFile } from 'node:fs/promises'
import { setTimeout } from 'node:timers/promises'
import { Message, type MessageBus, sessionBus, Variant } from '@jellybrick/dbus-next'
import type { Tray, TrayOptions } from '../shell'
import { connectBus, onSignal } from './message-bus'
import { readPngPixels } from './png-pixels'

const ITEM = 'org.kde.StatusNotifierItem'
const MENU = 'com.canonical.dbusmenu'
const PROPERTIES = 'org.freedesktop.DBus.Properties'
const WATCHER = 'org.kde.StatusNotifierWatcher'
/**
 * The gap between two clicks has to be shorter than this.
 */
const DOUBLE_CLICK_MS = 500
/**
 * A panel that takes longer to answer counts as absent.
 */
const ANSWER_WITHIN_MS = 1000

/**
 * Fails when the icon can't be read or the session bus can't be reached, but not for want of a
 * panel. The calls of the panel are handled before the icon is registered, since the panel may ask
 * for its properties at once.
 */
export async function createTray(options: TrayOptions): Promise<Tray> {
  const icon = readPngPixels(await readFile(options.icon))
  const bus = await connectBus(sessionBus)
  // By interface, then by property, just as Get and GetAll ask for them. Each value carries its
  // D-Bus signature.
  const properties: Record<string, Record<string, Variant>> = {
    [ITEM]: {
      Category: new Variant('s', 'ApplicationStatus'),
      Id: new Variant('s', options.tooltip.toLowerCase()),
      Title: new Variant('s', options.tooltip),
      Status: new Variant('s', 'Active'),
      IconName: new Variant('s', ''),
      IconPixmap: new Variant('a(iiay)', [[icon.width, icon.height, icon.argb]]),
      ToolTip: new Variant('(sa(iiay)ss)', ['', [], options.tooltip, '']),
      ItemIsMenu: new Variant('b', false),
      Menu: new Variant('o', '/Menu'),
    },
    [MENU]: {
      Version: new Variant('u', 3),
      TextDirection: new Variant('s', 'ltr'),
      Status: new Variant('s', 'normal'),
      IconThemePath: new Variant('as', []),
    },
  }
  // The menu itself is entry 0, its lines are counted from 1.
  const lines = new Map(options.menu.map((line, index) => [index + 1, line]))
  // An id without a line, such as the 0 of the menu itself, is described as a submenu.
  const describe = (id: number): Record<string, Variant> => {
    const line = lines.get(id)
    if (!line) return { 'children-display': new Variant('s', 'submenu') }
    // A single underscore in a label would mark an access key, so it is doubled: "a_b" is sent as
    // "a__b". "Ctrl+Alt+Space" becomes the list Control, Alt, Space.
    return {
      label: new Variant('s', line.label.replaceAll('_', '__')),
      enabled: new Variant('b', true),
      visible: new Variant('b', true),
      ...(line.key ? { shortcut: new Variant('aas', [line.key.replace('Ctrl', 'Control').split('+')]) } : {}),
    }
  }
  // Panels also report events such as hovering; these are answered but do nothing.
  const clicked = (id: number, event: string) => {
    if (event === 'clicked') lines.get(id)?.run()
  }
  let lastClick = 0

  /** Each answers with the signature of its result, and the result. */
  function answer(method: string, [first, second]: unknown[]): [signature: string, ...body: unknown[]] | null {
    switch (method) {
      case `${ITEM}.Activate`: {
        // The panel tells of single clicks only.
        const now = Date.now()
        // Clicks at 1000 and 1400 ms make a double click, those at 1000 and 1500 don't.
        if (now - lastClick < DOUBLE_CLICK_MS) options.doubleClick()
        lastClick = now
        // No values, yet still an answer: only null leaves the call unhandled.
        return ['']
      }
      case `${ITEM}.SecondaryActivate`:
      case `${ITEM}.ContextMenu`:
      case `${ITEM}.Scroll`:
        return ['']
      case `${MENU}.GetLayout`: {
        // Only the menu itself has children, as its lines have no menus of their own. The depth
        // and the property names that the panel asks for are ignored.
        const children =
          first === 0 ? [...lines.keys()].map(id => new Variant('(ia{sv}av)', [id, describe(id), []])) : []
        // The revision stays 1 because the menu never changes.
        return ['u(ia{sv}av)', 1, [first, describe(Number(first)), children]]
      }
      case `${MENU}.GetGroupProperties`: {
        // An empty list of ids asks for all lines.
        const wanted = Array.isArray(first) && first.length ? first.map(Number) : [...lines.keys()]
        return ['a(ia{sv})', wanted.map(id => [id, describe(id)])]
      }
      case `${MENU}.GetProperty`:
        return ['v', describe(Number(first))[String(second)] ?? new Variant('s', '')]
      case `${MENU}.AboutToShow`:
        // Nothing needs to be fetched again before the menu opens.
        return ['b', false]
      case `${MENU}.AboutToShowGroup`:
        return ['aiai', [], []]
      case `${MENU}.Event`:
        clicked(Number(first), String(second))
        return ['']
      case `${MENU}.EventGroup`:
        // Each event begins with the id and the kind; its data and time are not needed.
        if (Array.isArray(first)) for (const [id, event] of first) clicked(Number(id), String(event))
        return ['ai', []]
      case `${PROPERTIES}.GetAll`:
        return ['a{sv}', properties[String(first)] ?? {}]
      case `${PROPERTIES}.Get`:
        return ['v', properties[String(first)]?.[String(second)] ?? new Variant('s', '')]
      default:
        return null
    }
  }

  // False leaves a call to the library, so other paths and unknown methods get no reply from here.
  bus.addMethodHandler(call => {
    if (call.path !== '/StatusNotifierItem' && call.path !== '/Menu') return false
    const result = answer(`${call.interface}.${call.member}`, call.body)
    if (!result) return false
    const [signature, ...body] = result
    bus.send(Message.newMethodReturn(call, signature, body))
    return true
  })
  // A panel that starts later must learn of the icon too.
  await onSignal(bus, `arg0='${WATCHER}'`, 'NameOwnerChanged', (name, _before, owner) => {
    // When the name is merely given up there is no new owner, thus nobody to register with.
    if (name === WATCHER && owner) register(bus).catch(() => {}) // it has gone again
  })
  // Comes after the subscription, so a panel that starts in between is not missed.
  await register(bus).catch(() => {}) // no panel yet
  return { isShown: () => hasPanel(bus), destroy: () => bus.disconnect() }
}

async function hasPanel(bus: MessageBus): Promise<boolean> {
  const question = new Message({
    destination: WATCHER,
    path: '/StatusNotifierWatcher',
    interface: PROPERTIES,
    member: 'Get',
    signature: 'ss',
    body: [WATCHER, 'IsStatusNotifierHostRegistered'],
  })
  // Caught here and not after the race, or a refusal that arrives after the time limit would be an
  // unhandled rejection.
  const answer = bus.call(question).catch(() => null) // nobody looks after icons
  // Without ref the timer doesn't keep the program running.
  const reply = await Promise.race([answer, setTimeout(ANSWER_WITHIN_MS, null, { ref: false })])
  const value = reply?.body[0]
  return value instanceof Variant && value.value === true
}

async function register(bus: MessageBus): Promise<void> {
  // Given only a connection name, the watcher looks for the item at /StatusNotifierItem, the path
  // that the handler answers.
  await bus.call(
    new Message({
      destination: WATCHER,
      path: '/StatusNotifierWatcher',
      interface: WATCHER,
      member: 'RegisterStatusNotifierItem',
      signature: 's',
      body: [bus.name],
    }),
  )
}
