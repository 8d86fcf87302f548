import type { XClient, XDisplay } from 'x11'

/** Wayland desktops offer one, too. */
export async function connectDisplay(): Promise<XDisplay> {
  if (!process.env.DISPLAY) throw new Error('There is no X display.')
  const { default: x11 } = await import('x11')
  return ask(x11.createClient)
}

type Done<Value> = (error: Error | null, value: Value) => void
export const ask = <Value>(question: (done: Done<Value>) => void) =>
  new Promise<Value>((resolve, reject) =>
    question((error, value) => (error ? reject(error) : resolve(value))),
  )

export const atom = (X: XClient, name: string) =>
  ask<number>((done) => X.InternAtom(false, name, done))
