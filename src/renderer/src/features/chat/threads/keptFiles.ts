import { having, oneOf, text } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import { joinInDraft } from '@shared/text/withReturned'
import type { ComposerAttachment } from '@renderer/features/transcript'
import { type ChatAttachment, isChatAttachment } from '@renderer/services/loomwell/chatAttachment'

type Files = readonly ComposerAttachment[]

const isKeptFile = having(
  { id: text, filename: text },
  { backendAttachment: isChatAttachment, promptContent: text, icon: oneOf(['workflow']) },
)

/** A file that was cut off is named, so that the message doesn't go without it. */
const lost = (id: string, filename: string): ComposerAttachment => ({
  id,
  filename,
  status: 'failed',
  error: 'It did not arrive. Attach it again.',
  isLost: true,
})

/** A file that the deployment has, as it hangs on a message that is being written. */
export const chipOf = (file: ChatAttachment): ComposerAttachment => ({
  id: file.path,
  filename: file.filename,
  status: 'ready',
  backendAttachment: file,
})

/** One line for each file that the deployment has by now, and for those of which only the name is left. */
export const textOfFiles = (files: Files): string =>
  joinInDraft(
    files
      .filter(({ status, isLost }) => status === 'ready' || isLost)
      .map(({ id, filename, backendAttachment, promptContent, icon }) =>
        JSON.stringify({ id, filename, backendAttachment, promptContent, icon }),
      ),
  )

/** The kept files, and those of this window that are still on their way. */
export function withKeptFiles(files: Files, kept = ''): Files {
  if (textOfFiles(files) === kept) return files
  const ready = kept
    .split('\n')
    .map(parseJson)
    .filter(isKeptFile)
    .map((file) =>
      file.backendAttachment || file.promptContent
        ? { ...file, status: 'ready' as const }
        : lost(file.id, file.filename),
    )
  return [...ready, ...files.filter(({ status, isLost }) => status !== 'ready' && !isLost)]
}

/** What is left of files that are still on their way if the program ends now. */
export const cutOff = (files: Files): Files =>
  files.flatMap(({ id, filename, status }) => (status === 'uploading' ? lost(id, filename) : []))
