import type { Event, Shape } from 'x11'
import { ask, type X11Display } from './x11-display'

const OPAQUE = 0xffffffff

/**
 * Gives what keeps a new window out of sight, as it would be white at first, and in another place; that gives what ends
 * it. Where the desktop knows transparency that is enough. Everywhere else the window has no shape.
 */
export async function prepareUnseen({ client, atom }: X11Display): Promise<(window: number) => () => void> {
  const [opacity, cardinal, shape] = await Promise.all([
    atom('_NET_WM_WINDOW_OPACITY'),
    atom('CARDINAL'),
    ask<Shape>(done => client.require('shape', done)).catch(() => null), // The server has none.
  ])
  return window => {
    const setOpacity = (value: number) => client.ChangeProperty(0, window, opacity, cardinal, 32, [value])
    const giveShape = shape && removeShape(client, shape, window)
    setOpacity(0)
    return () => {
      giveShape?.()
      setOpacity(OPAQUE)
    }
  }
}

function removeShape(client: X11Display['client'], shape: Shape, window: number): () => void {
  const { Set: set } = shape.Op
  const { Bounding: bounding } = shape.Kind
  const remove = () => shape.Rectangles(set, bounding, window, 0, 0, [])
  // The browser gives it the usual one again as soon as it shows the window.
  const watch = (event: Event) => {
    if (event.name === 'ShapeNotify' && event.window === window && event.kind === bounding && event.width > 0) remove()
  }
  client.on('event', watch)
  shape.SelectInput(window, 1)
  remove()
  // Else its place is painted in the colour of the desktop's theme until the browser draws again.
  client.ChangeWindowAttributes(window, { backgroundPixmap: 0 })
  return () => {
    client.off('event', watch)
    shape.SelectInput(window, 0)
    shape.Mask(set, bounding, window, 0, 0, 0)
  }
}
