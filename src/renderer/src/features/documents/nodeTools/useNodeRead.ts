import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { latest } from '@shared/async/latest'
import { readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import { type Connection, useConnection } from '@renderer/services/session/connection'

/** Reads something that the deployment knows of a node besides its content. */
export type NodeReader<T> = (
  transport: LoomwellTransport,
  path: string,
  context: ReadContext,
) => Promise<T>

interface NodeReadState<T> {
  /** Stays while it is read again. */
  value?: T
  /** Why the deployment refuses it. */
  failure?: unknown
}

export interface NodeRead<T> extends NodeReadState<T> {
  reload(): void
  /** Reads it again, and ends when the answer is there. */
  refresh(): Promise<void>
}

function createNodeRead<T>(
  connection: Connection | null,
  read: (transport: LoomwellTransport) => Promise<T>,
) {
  const store = createStore<NodeReadState<T>>()(() => ({}))
  const attempts = latest()
  async function load({ session, transport, clock }: Connection) {
    const signal = attempts(session.signal)
    try {
      store.setState({ value: await readUntilAnswered(() => read(transport), signal, clock) }, true)
    } catch (failure) {
      if (!signal.aborted) store.setState({ failure }, true)
    }
  }
  const refresh = async () => {
    if (connection) await load(connection)
  }
  return { store, refresh, reload: () => void refresh(), stop: attempts.abort }
}

/** What the reader answers for this node, and never for the one before. Without a path nothing is read. */
export function useNodeRead<T>(
  reader: NodeReader<T>,
  path: string | null,
  { companyWide, citationConversationId }: ReadContext = {},
): NodeRead<T> {
  const connection = useConnection()
  const read = useMemo(
    () =>
      createNodeRead(path === null ? null : connection, (transport) =>
        reader(transport, path ?? '', { companyWide, citationConversationId }),
      ),
    [connection, reader, path, companyWide, citationConversationId],
  )
  useEffect(() => {
    read.reload()
    return read.stop
  }, [read])
  return { ...useStore(read.store), reload: read.reload, refresh: read.refresh }
}
