import type { XClient } from 'x11'

const REPLACE = 0
const INPUT_ONLY = 2

/**
 * Offers a text as if it were selected somewhere, which is what terminals paste with Shift and Insert. Wayland
 * desktops hand it on to all their programs.
 */
export async function connectSelection(): Promise<(text: string) => void> {
  if (!process.env.DISPLAY) throw new Error('There is no X display.')
  const { default: x11 } = await import('x11')
  const display = await new Promise<{ client: XClient; screen: { root: number }[] }>(
    (resolve, reject) =>
      x11.createClient((error, found) => (error ? reject(error) : resolve(found))),
  )
  const X = display.client
  const atom = (name: string) =>
    new Promise<number>((resolve, reject) =>
      X.InternAtom(false, name, (error, found) => (error ? reject(error) : resolve(found))),
    )
  const [targets, utf8] = await Promise.all([atom('TARGETS'), atom('UTF8_STRING')])
  const { PRIMARY = 0, ATOM = 0 } = X.atoms
  const owner = X.AllocID()
  X.CreateWindow(owner, display.screen[0]?.root ?? 0, 0, 0, 1, 1, 0, 0, INPUT_ONLY, 0, {})
  let offered = Buffer.alloc(0)

  X.on('event', (event) => {
    if (event.name !== 'SelectionRequest') return
    const { requestor, target, time, selection } = event
    let property = event.property || target
    if (target === targets) {
      const known = Buffer.from(Uint32Array.of(targets, utf8).buffer)
      X.ChangeProperty(REPLACE, requestor, property, ATOM, 32, known)
    } else if (target === utf8) {
      X.ChangeProperty(REPLACE, requestor, property, utf8, 8, offered)
    } else property = 0
    const name = 'SelectionNotify'
    X.SendEvent(requestor, false, 0, { name, time, requestor, selection, target, property })
  })
  X.on('error', () => {
    // Whoever asked is gone.
  })
  return (text) => {
    offered = Buffer.from(text)
    X.SetSelectionOwner(owner, PRIMARY, 0)
  }
}
