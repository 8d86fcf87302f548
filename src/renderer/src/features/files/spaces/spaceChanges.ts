import { isPrivateRootAlias } from '@shared/knowledge/pathRoots'
import { toast } from '@renderer/kit/toasts/toastStore'
import {
  createSpacesClient,
  type KnowledgeFolder,
  type SpacesClient,
} from '@renderer/services/loomwell/knowledge/spaces'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'

export const EMPTY_SPACE_NAME = 'Enter a space name.'

/** Why a Space cannot have this name; empty when it can. */
export function refusedName(name: string, whenEmpty: string): string {
  if (!name.trim()) return whenEmpty
  return isPrivateRootAlias(name) ? '“Personal” is reserved for your private Space.' : ''
}

/** Changes a Space, and shows it as the deployment has it then. */
export async function changeSpace(
  { transport }: Connection,
  tree: SpacesTree,
  change: (client: SpacesClient) => Promise<KnowledgeFolder>,
): Promise<KnowledgeFolder> {
  const access = tree.access()
  const space = await change(createSpacesClient(transport))
  // On other rights the list is being read anew, and may no longer hold this Space.
  if (access.aborted) tree.reloadSpaces()
  else tree.showSpace(space)
  return space
}

export async function deleteSpace(
  { transport, session }: Connection,
  tree: SpacesTree,
  space: KnowledgeFolder,
) {
  try {
    await createSpacesClient(transport).deleteKnowledgeFolder(space.id)
    if (!session.signal.aborted) tree.hideSpace(space)
  } catch (failure) {
    if (!session.signal.aborted) toast.error(formatLoomwellError(failure))
  }
}
