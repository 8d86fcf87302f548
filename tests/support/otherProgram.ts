import x11, { type XDisplay, type XEvent } from 'x11'

/** A window of another program, which gets the focus as soon as it shows. */
export async function openOtherProgram() {
  const display = await new Promise<XDisplay>((resolve, reject) =>
    x11.createClient((error, opened) => (error ? reject(error) : resolve(opened))),
  )
  const { client } = display
  const root = display.screen[0]?.root ?? 0
  const window = client.AllocID()
  const values = { eventMask: x11.eventMask.KeyPress }
  client.CreateWindow(window, root, 0, 0, 200, 100, 0, 0, 0, 0, values)
  client.MapWindow(window)
  return {
    onEvent: (listener: (event: XEvent) => void) => client.on('event', listener),
    close: () => client.terminate(),
  }
}
