import {
  byMember,
  type Checked,
  having,
  nullable,
  oneOf,
  safeInteger,
  text,
  textOfLength,
  where,
} from '@shared/json/checks'

const isPlain = (value: string) =>
  value.trim() !== '' && Array.from(value).every((char) => char >= ' ' && char !== '\x7f')
/** Something that people see in one line. */
const line = (maxLength: number) => where(textOfLength(1, maxLength), isPlain)

const uploaded = {
  /** "ready" once the deployment can hand the file to an agent. */
  status: text,
  path: line(4096),
  filename: line(512),
  content_type: line(255),
  size_bytes: safeInteger(),
}

const isUploadedFile = byMember('kind', {
  file_asset: having(
    { ...uploaded, kind: oneOf(['file_asset']), file_id: line(255), pointer_id: line(255) },
    {
      extraction_status: nullable(oneOf(['pending', 'processing', 'succeeded', 'empty', 'failed'])),
    },
  ),
  loomwell_document: having({
    ...uploaded,
    kind: oneOf(['loomwell_document']),
    document_id: line(255),
  }),
})

/** An uploaded file as the deployment describes it; it travels back unchanged with a message. */
export type ChatAttachment = Checked<typeof isUploadedFile>

/** Whether it can go out with a message. */
export const isChatAttachment = where(isUploadedFile, ({ status }) => status === 'ready')
