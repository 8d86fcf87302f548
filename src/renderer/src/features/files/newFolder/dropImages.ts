/*
 * Uploads the droppable images among some files to a document, in sequence, then refreshes the
 * tree around it. Other files are left out, and an image that cannot be read or uploaded is
 * skipped without a message.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { companionAssetsPath, parentPathFor } from '@shared/knowledge/treePaths'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import {
  inferDocumentImageContentType,
  isDroppableDocumentImage,
} from '@renderer/services/loomwell/uploads/documentImages'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'

/** Adds images to a document without touching its text, one after another, and shows them below it. */
export async function dropImages(
  { transport }: Connection,
  tree: SpacesTree,
  documentPath: string,
  files: readonly File[],
) {
  const images = files.filter(isDroppableDocumentImage)
  if (images.length === 0) return
  // Taken before the first upload, so that the check after the loop notices if this access has
  // ended in the meantime.
  const access = tree.access()
  const { uploadDocumentImage } = createKnowledgeClient(transport)
  for (const image of images) {
    const { name } = image
    // The type of a File is an empty string when the browser does not know it; then the name
    // decides.
    const contentType = image.type || inferDocumentImageContentType(name)
    try {
      const bytes = new Uint8Array(await image.arrayBuffer())
      await uploadDocumentImage(documentPath, { name, contentType, bytes }, uniqueId())
    } catch {
      // The others are still worth having.
    }
  }
  if (access.aborted) return
  tree.reload(parentPathFor(documentPath))
  tree.reload(companionAssetsPath(documentPath))
  tree.open(companionAssetsPath(documentPath))
}
