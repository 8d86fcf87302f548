interface UploadedFile {
  /** "ready" once the deployment can hand the file to an agent. */
  status: string
  path: string
  filename: string
  content_type: string
  size_bytes: number
}

interface UploadedFileAsset extends UploadedFile {
  kind: 'file_asset'
  file_id: string
  pointer_id: string
  extraction_status?: 'pending' | 'processing' | 'succeeded' | 'empty' | 'failed'
}

interface UploadedDocument extends UploadedFile {
  kind: 'loomwell_document'
  document_id: string
}

/** An uploaded file as the deployment describes it; it travels back unchanged with a message. */
export type ChatAttachment = UploadedFileAsset | UploadedDocument
