export { SourceCard } from './citations/SourceCard'
export type { CitationSource } from './citations/citationSource'
export { citationPill } from './citations/citationText'
export { copyableChatText } from './citations/portableText'
export {
  copyableDocumentText,
  documentMarkdownBody,
  documentReferenceBundleIsCorrupt,
  documentReferenceCitations,
  mergedMarkdownBody,
  preserveDocumentReferenceBundle,
} from './citations/referenceBundle'
export { sanitizeAuthorHtml } from './authorHtml'
export { isCopiedMarkdown, rememberCopied } from './copiedMarkdown'
export { ForeignMarkdown } from './ForeignMarkdown'
export { FramedLetter } from './FramedLetter'
export { type ImageAsset, imageAsset } from './images/imagePaths'
export { RefusedImage } from './images/RefusedImage'
export { ShownImage } from './images/WorkspaceImage'
export { useAssetImage } from './images/useAssetImage'
export { isTangled } from './isTangled'
export { MarkdownMessage, type MarkdownMessageProps } from './MarkdownMessage'
export { renderNotificationBody } from './notificationBody'
export type { WikiLinkClick } from './surface'
export type { StreamingText } from './useGrowing'
