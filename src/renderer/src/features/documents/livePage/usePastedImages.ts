import { appendToPage } from '@loomwell/app-html'
import { uniqueId } from '@shared/ids/uniqueId'
import { type ClipboardEvent, useState } from 'react'
import { pastedFiles } from '@renderer/kit/lib/pastedFiles'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import {
  inferDocumentImageContentType,
  isDroppableDocumentImage,
} from '@renderer/services/loomwell/uploads/documentImages'
import {
  describeDocumentImageUploadError,
  describeOversizedFile,
} from '@renderer/services/loomwell/uploads/uploadErrors'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import type { Connection } from '@renderer/services/session/connection'
import { referencedImage } from '../images/documentImages'
import { pageText } from '../saving/documentFormat'
import { saveSessionsOf } from '../saving/saveSessions'
import type { LivePage } from './createLivePage'
import type { PasteMessage } from './frameMessages'

interface PastedImagesOptions {
  connection: Connection
  document: LoomwellDocument
  page: LivePage
  onError(text: string): void
}

/** Stores pasted images with the document, and puts each at the end of what people edit in it. */
export function usePastedImages({ connection, document, page, onError }: PastedImagesOptions) {
  const [uploads, setUploads] = useState(0)
  const client = createKnowledgeClient(connection.transport)

  async function insert(store: (documentPath: string) => Promise<{ asset_id: string }>) {
    onError('')
    setUploads((count) => count + 1)
    // The image arrives in the page also when its person has gone elsewhere meanwhile.
    const sessions = saveSessionsOf(connection)
    const session = sessions.of(document, pageText)
    const letGo = sessions.hold(session)
    try {
      const { asset_id } = await store(session.store.getState().path)
      const image = `<img src="loomwell-image:${asset_id}" alt="">`
      page.insertImage((html) => appendToPage(html, image))
    } catch (failure) {
      console.debug('[lw-live] paste image failed', failure)
      onError(describeDocumentImageUploadError(failure))
    }
    letGo()
    setUploads((count) => count - 1)
  }

  function upload(file: File) {
    const tooLarge = describeOversizedFile(file)
    if (tooLarge) return onError(tooLarge)
    const name = file.name || 'pasted-image'
    const contentType = file.type || inferDocumentImageContentType(name)
    void insert(async (path) => {
      const bytes = new Uint8Array(await file.arrayBuffer())
      return client.uploadDocumentImage(path, { name, contentType, bytes }, uniqueId())
    })
  }

  function link(assetId: string) {
    void insert((path) => client.linkDocumentImage(path, assetId))
  }

  return {
    areUploading: uploads > 0,
    /** From inside the page. */
    take(message: PasteMessage) {
      const assetId = message.type === 'lw:paste-ref' && referencedImage(message.ref)
      if (assetId) link(assetId)
      else if (message.type === 'lw:paste-image')
        upload(new File([message.bytes], message.name, { type: message.mime }))
    },
    /** While the focus is on a tool of the page. */
    paste(event: ClipboardEvent) {
      const { clipboardData } = event
      const image = pastedFiles(clipboardData).find(isDroppableDocumentImage)
      const assetId = referencedImage(clipboardData.getData('text/plain'))
      if (!image && !assetId) return
      event.preventDefault()
      if (image) upload(image)
      else if (assetId) link(assetId)
    },
  }
}
