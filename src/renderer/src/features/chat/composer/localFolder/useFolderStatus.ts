import type { LoomwellBridge } from '@shared/bridge'
import { type Clock, every, systemClock } from '@shared/time/clock'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { ComposerLocalFolder } from '../composerTypes'

const POLL_MS = 15_000

type FolderBridge = Pick<LoomwellBridge['localBridge'], 'status' | 'disconnect'>

/** Asks time and again whether agents reach the folder of a conversation, and takes it from them. */
export function useFolderStatus(
  bridge: FolderBridge | undefined,
  {
    conversationId,
    onConnectionChange,
  }: Pick<ComposerLocalFolder, 'conversationId' | 'onConnectionChange'>,
  clock: Clock = systemClock,
) {
  const [removal, setRemoval] = useState<{ of: string; error?: string } | null>(null)
  /** Rises with each removal: an answer from before it says nothing any more. */
  const round = useRef(0)
  const report = useEffectEvent(onConnectionChange)

  useEffect(() => {
    if (!bridge || !conversationId) return
    let isCurrent = true
    const poll = async () => {
      const asked = round.current
      try {
        const status = await bridge.status(conversationId)
        if (isCurrent && asked === round.current) report(conversationId, status)
      } catch {
        // What was known last holds until the next answer: agents may well reach the folder.
      }
    }
    void poll()
    const end = every(clock, POLL_MS, () => void poll())
    return () => {
      isCurrent = false
      end()
    }
  }, [bridge, conversationId, clock])

  async function remove(id: string) {
    if (!bridge || (removal?.of === id && !removal.error)) return
    round.current++
    setRemoval({ of: id })
    try {
      await bridge.disconnect(id)
      onConnectionChange(id, null)
      setRemoval(null)
    } catch {
      setRemoval({ of: id, error: 'Could not remove this folder. Try again.' })
    } finally {
      round.current++
    }
  }

  const own = removal?.of === conversationId ? removal : null
  return { isRemoving: own !== null && !own.error, error: own?.error, remove }
}
