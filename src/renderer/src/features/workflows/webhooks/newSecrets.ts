import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'

export interface NewSecret {
  /** That of its key. */
  label: string
  secret: string
}

/** The secrets of new keys, which nobody can read a second time. They are in memory alone. */
interface NewSecrets {
  /** The first one is on screen, whatever page is. */
  readonly store: ReadableStore<readonly NewSecret[]>
  /** Whoever leaves the deployment waits until a secret has come and was seen. */
  expect(creation: Promise<NewSecret | null>): void
  /** The person has it. */
  dismiss(): void
}

export const newSecretsOf = onePerConnection(createNewSecrets)

function createNewSecrets(connection: Connection): NewSecrets {
  const store = createStore<readonly NewSecret[]>()(() => [])
  const coming = new Set<Promise<unknown>>()

  connection.beforeLeaving(async (way) => {
    if (way === 'logout') return
    await Promise.all(coming)
    const [first] = store.getState()
    if (first) {
      throw new Error(`Store the new key “${first.label}” first. It cannot be displayed again.`)
    }
  })
  return {
    store,
    expect(creation) {
      const taken = creation.then(
        (secret) => {
          if (secret) store.setState([...store.getState(), secret], true)
        },
        () => undefined,
      )
      coming.add(taken)
      void taken.then(() => coming.delete(taken))
    },
    dismiss: () => store.setState(store.getState().slice(1), true),
  }
}
