import { hasExtension } from '@shared/knowledge/fileExtensions'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'

const EXTENSIONS = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'avif', 'svg']

/** Whether an entry is an image of its folder. Only one without a type is judged by its name. */
export const isGalleryImage = ({ type, content_type, name }: KnowledgeTreeEntry): boolean =>
  type === 'file_asset' &&
  (content_type ? content_type.startsWith('image/') : hasExtension(name, EXTENSIONS))
