import {
  documentMarkdownBody,
  documentReferenceBundleIsCorrupt,
  documentReferenceCitations,
  mergedMarkdownBody,
  preserveDocumentReferenceBundle,
} from '@renderer/features/markdown'

/** What a kind of document stores beside the text that people edit. */
export interface DocumentFormat {
  editableText(stored: string): string
  /** The same for a text that joins two stored ones. */
  editableMerge(merged: string): string
  /** Puts back what the stored texts hold beside the edited one. */
  storedText(edited: string, ...stored: string[]): string
  /** Saving would lose something that cannot be read. */
  isDamaged(text: string): boolean
}

const same = (text: string) => text

export const plainText: DocumentFormat = {
  editableText: same,
  editableMerge: same,
  storedText: same,
  isDamaged: () => false,
}

/** The sources that a document cites stand at its end. They stay byte for byte while all are cited. */
function markdownToStore(edited: string, ...stored: string[]): string {
  const rebuilt = preserveDocumentReferenceBundle(edited, ...stored)
  const [last = '', ...others] = stored
  const sources = last.slice(documentMarkdownBody(last).length)
  const areAllCited =
    documentReferenceCitations(rebuilt).length === documentReferenceCitations(last).length
  return sources && areAllCited && others.length === 0
    ? documentMarkdownBody(edited) + sources
    : rebuilt
}

export const markdownText: DocumentFormat = {
  editableText: documentMarkdownBody,
  editableMerge: mergedMarkdownBody,
  storedText: markdownToStore,
  isDamaged: documentReferenceBundleIsCorrupt,
}
