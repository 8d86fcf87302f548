/*
 * Looks for the first path a plan was to create in the listing of its parent folder, and lets that
 * one path answer for the whole plan.
 */
import { parentPathFor } from '@shared/knowledge/treePaths'
import type { InstallationPlan } from '@renderer/services/loomwell/blueprints/installationRecords'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { isRefusal, type LoomwellTransport } from '@renderer/services/loomwell/transport'

/** Whether what a plan was to create stands there by now. */
export async function isInPlace(
  transport: LoomwellTransport,
  { created }: InstallationPlan,
): Promise<boolean> {
  // Documents come before file pointers and folders, so a folder is looked for only when the plan
  // creates nothing else.
  const [first] = [...created.documents, ...created.file_pointers, ...created.folders]
  const folder = first && parentPathFor(first.virtual_path)
  if (!folder) return false
  try {
    const entries = await createKnowledgeClient(transport).getKnowledgeTree(folder)
    return entries.some(({ path }) => path === first.virtual_path)
  } catch (failure) {
    // Not even its folder is there.
    if (isRefusal(failure)) return false
    throw failure
  }
}
