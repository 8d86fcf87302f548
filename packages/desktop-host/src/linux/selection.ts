import { atom, connectDisplay } from './xDisplay'

const REPLACE = 0
const INPUT_ONLY = 2

export interface Selection {
  offer(text: string): void
  /** Resolves when a program asks for the text from now on. */
  taken(): Promise<void>
}

/**
 * Offers a text in the clipboard, and as if it were selected somewhere, which is what terminals paste with Shift and
 * Insert. Wayland desktops hand both on to all their programs.
 */
export async function connectSelection(): Promise<Selection> {
  const { client: X, screen } = await connectDisplay()
  const [targets, utf8, clipboard] = await Promise.all([
    atom(X, 'TARGETS'),
    atom(X, 'UTF8_STRING'),
    atom(X, 'CLIPBOARD'),
  ])
  const { PRIMARY = 0, ATOM = 0 } = X.atoms
  const owner = X.AllocID()
  X.CreateWindow(owner, screen[0]?.root ?? 0, 0, 0, 1, 1, 0, 0, INPUT_ONLY, 0, {})
  let offered = Buffer.alloc(0)
  let tellTaken = () => {}

  X.on('event', (event) => {
    if (event.name !== 'SelectionRequest') return
    const { requestor, target, time, selection } = event
    let property = event.property || target
    if (target === targets) {
      const known = Buffer.from(Uint32Array.of(targets, utf8).buffer)
      X.ChangeProperty(REPLACE, requestor, property, ATOM, 32, known)
    } else if (target === utf8) {
      X.ChangeProperty(REPLACE, requestor, property, utf8, 8, offered)
      tellTaken()
    } else property = 0
    const name = 'SelectionNotify'
    X.SendEvent(requestor, false, 0, { name, time, requestor, selection, target, property })
  })
  X.on('error', () => {
    // Whoever asked is gone.
  })
  return {
    offer(text) {
      offered = Buffer.from(text)
      for (const selection of [PRIMARY, clipboard]) X.SetSelectionOwner(owner, selection, 0)
    },
    taken: () =>
      new Promise((resolve) => {
        tellTaken = resolve
      }),
  }
}
