import {
  documentMarkdownBody,
  documentReferenceBundleIsCorrupt,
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
  /** Text of an earlier visit is offered, not written. */
  asksBeforeRestoring?: boolean
  /** How long the person has to rest before their text is written. */
  autosaveMs: number
}

const same = (text: string) => text

export const plainText: DocumentFormat = {
  editableText: same,
  editableMerge: same,
  storedText: same,
  isDamaged: () => false,
  autosaveMs: 800,
}

export const deckText: DocumentFormat = { ...plainText, autosaveMs: 750 }

/** For HTML pages: scripts of their own may have changed since. */
export const pageText: DocumentFormat = { ...plainText, asksBeforeRestoring: true }

/** The sources that a document cites stand at its end. */
export const markdownText: DocumentFormat = {
  editableText: documentMarkdownBody,
  editableMerge: mergedMarkdownBody,
  storedText: preserveDocumentReferenceBundle,
  isDamaged: documentReferenceBundleIsCorrupt,
  autosaveMs: 800,
}
