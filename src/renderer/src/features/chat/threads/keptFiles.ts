import { having, oneOf, text } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import type { ComposerAttachment } from '@renderer/features/transcript'
import { isChatAttachment } from '@renderer/services/loomwell/chatAttachment'

type Files = readonly ComposerAttachment[]

const isKeptFile = having(
  { id: text, filename: text },
  { backendAttachment: isChatAttachment, promptContent: text, icon: oneOf(['workflow']) },
)

const PREFIX = 'files:'

/** Where the files of a draft lie, beside its text. */
export const filesKeyOf = (draftKey: string): string => PREFIX + draftKey

/** The draft that a text or files belong to. */
export const chatOf = (key: string): string =>
  key.startsWith(PREFIX) ? key.slice(PREFIX.length) : key

/** One line for each file that the deployment has by now. The others would need their file on disk again. */
export const textOfFiles = (files: Files): string =>
  files
    .filter(({ status }) => status === 'ready')
    .map(({ id, filename, backendAttachment, promptContent, icon }) =>
      JSON.stringify({ id, filename, backendAttachment, promptContent, icon }),
    )
    .join('\n')

/** The kept files, and those of this window that are still on their way. */
export function withKeptFiles(files: Files, kept = ''): Files {
  if (textOfFiles(files) === kept) return files
  const ready = kept
    .split('\n')
    .map(parseJson)
    .filter(isKeptFile)
    .map((file) => ({ ...file, status: 'ready' as const }))
  return [...ready, ...files.filter(({ status }) => status !== 'ready')]
}
