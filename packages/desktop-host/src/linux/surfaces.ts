import { readFile } from 'node:fs/promises'
import type { ResourceExtension, ShapeExtension, XEvent } from 'x11'
import { createListeners } from '../listeners'
import { withPatience } from '../patience'
import type { Picture, PointerEvent, Surface, Surfaces } from '../surfaces'
import { ask, atom, connectDisplay } from './xDisplay'

const LOCAL_PROCESS = 2
const TRUE_COLOUR = 4
const KEPT_UNSEEN_MS = 10_000
const LEFT_BUTTON = 1
/** The focus is nowhere (0) or follows the pointer (1): no window has these ids. */
const ROOT_FOCUS = 1

/** Works on every X display, also on the one that Wayland desktops offer. */
export async function connectSurfaces(): Promise<Surfaces> {
  const display = await connectDisplay()
  const { default: x11 } = await import('x11')
  const { Exposure, PointerMotion, ButtonPress, ButtonRelease, LeaveWindow } = x11.eventMask
  const { StructureNotify, SubstructureNotify } = x11.eventMask
  const X = display.client
  const [screen] = display.screen
  const visual = Object.values(screen?.depths[32] ?? {}).find(
    (each) => each.class === TRUE_COLOUR,
  )?.vid
  if (!screen || !visual) throw new Error('This display shows nothing transparent.')
  const { root } = screen
  const [shape, resources, compositor, windowType, notification] = await Promise.all([
    ask<ShapeExtension>((done) => X.require('shape', done)),
    ask<ResourceExtension>((done) => X.require('res', done)),
    atom(X, '_NET_WM_CM_S0'),
    atom(X, '_NET_WM_WINDOW_TYPE'),
    atom(X, '_NET_WM_WINDOW_TYPE_NOTIFICATION'),
  ])
  const colormap = X.AllocID()
  X.CreateColormap(colormap, root, visual, 0)
  const listeners = new Map<number, (event: PointerEvent) => void>()
  /** The display forgets what stands in a window that is hidden or covered. */
  const redraws = new Map<number, () => void>()
  const screensChanged = createListeners<[]>()
  X.ChangeWindowAttributes(root, { eventMask: StructureNotify })
  X.on('event', (event) => {
    if (event.name === 'Expose') redraws.get(event.wid)?.()
    // All screens together are one large window.
    if (event.name === 'ConfigureNotify' && event.wid1 === root) screensChanged.emit()
    const pointerEvent = toPointerEvent(event)
    if (pointerEvent) listeners.get(event.wid)?.(pointerEvent)
  })
  X.on('error', () => {
    // A window was gone before it was touched, or the display is.
  })

  function open(onPointer?: (event: PointerEvent) => void): Surface {
    const id = X.AllocID()
    const gc = X.AllocID()
    X.CreateWindow(id, root, 0, 0, 1, 1, 0, 32, 1, visual ?? 0, {
      backgroundPixel: 0,
      borderPixel: 0,
      colormap,
      // No frame, no focus, no place in the task bar, on every workspace.
      overrideRedirect: 1,
      eventMask: Exposure | PointerMotion | ButtonPress | ButtonRelease | LeaveWindow,
    })
    X.CreateGC(gc, id)
    // Some Wayland desktops hand the focus to such a window unless it is of a kind that never wants it.
    const kind = Buffer.from(Uint32Array.of(notification).buffer)
    X.ChangeProperty(0, id, windowType, X.atoms.ATOM ?? 0, 32, kind)
    if (onPointer) listeners.set(id, onPointer)
    else shape.Rectangles(shape.Op.Set, shape.Kind.Input, id, 0, 0, [])
    return {
      place: ({ x, y, width, height }) => X.MoveResizeWindow(id, x, y, width, height),
      show() {
        X.MapWindow(id)
        X.RaiseWindow(id)
      },
      hide: () => X.UnmapWindow(id),
      async draw(picture) {
        const { width, height } = picture
        // Without a compositor nothing shines through, so the window is cut along its plate.
        const isBlended = (await ask<number>((done) => X.GetSelectionOwner(compositor, done))) !== 0
        const rows = isBlended ? [[0, 0, width, height]] : outline(picture)
        shape.Rectangles(shape.Op.Set, shape.Kind.Bounding, id, 0, 0, rows)
        const pixels = toBlueFirst(picture.data)
        const put = () => X.PutImage(2, id, gc, width, height, 0, 0, 0, 32, pixels)
        redraws.set(id, put)
        put()
      },
      close() {
        listeners.delete(id)
        redraws.delete(id)
        X.DestroyWindow(id)
      },
    }
  }

  async function processOf(window: number): Promise<number | null> {
    const [owner] = await ask<{ value: number[] }[]>((done) =>
      resources.QueryClientIds([{ client: window, mask: LOCAL_PROCESS }], done),
    )
    return owner?.value[0] ?? null
  }

  const askDisplay = () => ask<{ focus: number }>((done) => X.GetInputFocus(done))

  const keepUnseen: Surfaces['keepUnseen'] = async (processId, openWindow) => {
    const cellar = X.AllocID()
    X.CreateWindow(cellar, root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 })
    X.ChangeWindowAttributes(root, { eventMask: StructureNotify | SubstructureNotify })
    // A busy display may otherwise open the browser's window before it has read that somebody waits for it.
    await askDisplay()
    let stop = () => {}
    const taken = new Promise<void>((resolve, reject) => {
      const take = async ({ name, parent, wid, width, overrideRedirect }: XEvent) => {
        if (name !== 'CreateNotify' || parent !== root || overrideRedirect || width <= 10) return
        if ((await processOf(wid)) !== processId) return
        X.ReparentWindow(wid, cellar, 0, 0)
        resolve()
      }
      const hear = (event: XEvent) => void take(event).catch(reject)
      X.on('event', hear)
      stop = () => {
        X.off('event', hear)
        X.ChangeWindowAttributes(root, { eventMask: StructureNotify })
      }
    })
    try {
      const opening = openWindow()
      const late = opening.then(() =>
        withPatience(taken, KEPT_UNSEEN_MS, askDisplay, 'No window came.'),
      )
      const [window] = await Promise.all([opening, taken, late])
      return window
    } finally {
      stop()
    }
  }

  return {
    open,
    keepUnseen,
    onScreensChanged: screensChanged.add,
    async pointer() {
      const { rootX, rootY } = await ask<{ rootX: number; rootY: number }>((done) =>
        X.QueryPointer(root, done),
      )
      return { x: rootX, y: rootY }
    },
    async focusedWindow() {
      const { focus: id } = await askDisplay()
      if (id <= ROOT_FOCUS) return null
      const processId = await processOf(id)
      return { id, processId, program: await programOf(processId) }
    },
    close: () => X.terminate(),
  }
}

const programOf = async (processId: number | null) =>
  (await readFile(`/proc/${processId}/comm`, 'utf8').catch(() => '')).trim()

const KINDS: Record<string, PointerEvent['kind']> = {
  MotionNotify: 'moved',
  LeaveNotify: 'left',
  ButtonPress: 'pressed',
  ButtonRelease: 'released',
}

/** Other buttons would open the browser's own menu elsewhere. */
function toPointerEvent({ name, x, y, rootx, rooty, keycode }: XEvent): PointerEvent | null {
  const kind = KINDS[name]
  if (!kind || (name.startsWith('Button') && keycode !== LEFT_BUTTON)) return null
  return { kind, x, y, screenX: rootx, screenY: rooty }
}

function toBlueFirst(data: Uint8Array): Buffer {
  const pixels = Buffer.from(data)
  for (let at = 0; at < pixels.length; at += 4) {
    pixels[at] = data[at + 2] ?? 0
    pixels[at + 2] = data[at] ?? 0
  }
  return pixels
}

/** Each row from its first solid pixel to its last. */
function outline({ width, height, data }: Picture): number[][] {
  const isSolid = (x: number, y: number) => (data[(y * width + x) * 4 + 3] ?? 0) > 127
  return Array.from({ length: height }, (_, y) => {
    let [left, right] = [0, width]
    while (left < right && !isSolid(left, y)) left++
    while (right > left && !isSolid(right - 1, y)) right--
    return [left, y, right - left, 1]
  }).filter(([, , length = 0]) => length > 0)
}
