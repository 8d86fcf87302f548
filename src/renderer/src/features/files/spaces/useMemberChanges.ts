import { useState } from 'react'
import {
  createSpacesClient,
  type KnowledgeFolder,
  type SpaceMember,
  type SpacesClient,
} from '@renderer/services/loomwell/knowledge/spaces'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'
import { changeSpace } from './spaceChanges'

/** The control that is being changed, and what it shows until the deployment has answered. */
interface PendingChange {
  control: string
  value?: string
}

/** Changes who may use a Space, one change at a time. */
export function useMemberChanges(
  connection: Connection,
  tree: SpacesTree,
  space: KnowledgeFolder,
  onChanged: (space: KnowledgeFolder) => void,
) {
  const [pending, setPending] = useState<PendingChange | null>(null)
  const [error, setError] = useState('')

  /** Whether the deployment has made the change. */
  async function change(next: PendingChange, send: () => Promise<KnowledgeFolder>) {
    setError('')
    setPending(next)
    try {
      onChanged(await send())
      return true
    } catch (failure) {
      setError(formatLoomwellError(failure))
      return false
    } finally {
      setPending(null)
    }
  }

  return {
    error,
    setError,
    isBusy: pending !== null,
    /** What a control shows: what was just chosen in it, else what the Space says. */
    shown: <Value extends string>(control: string, stored: Value): Value =>
      pending?.control === control ? ((pending.value as Value | undefined) ?? stored) : stored,
    update: (next: PendingChange, send: (client: SpacesClient) => Promise<KnowledgeFolder>) =>
      change(next, () => changeSpace(connection, tree, send)),
    remove: ({ userId }: SpaceMember) =>
      change({ control: userId }, async () => {
        const client = createSpacesClient(connection.transport)
        await client.removeKnowledgeFolderMember(space.id, userId)
        tree.reloadSpaces()
        return { ...space, members: space.members.filter((member) => member.userId !== userId) }
      }),
  }
}

export type MemberChanges = ReturnType<typeof useMemberChanges>
