import { isRecord } from '@shared/json/records'
import { MAX_UPLOAD_BYTES } from '@shared/uploadLimits'
import { referencedImage } from '../images/documentImages'

/** What people do in the frame. `html` is the part of the page that they edit. */
export type EditMessage =
  | { type: 'lw:start' }
  /** How that part looked just before somebody touched it. */
  | { type: 'lw:before'; html: string }
  /** It may still change, and once it has settled. */
  | { type: 'lw:dirty' | 'lw:commit'; html: string }
  /** The caret is in a field, or something is being dragged. */
  | { type: 'lw:editing'; isEditing: boolean }

/** Tells the frame whether its person may edit the page: only then the program takes the images that they paste. */
export interface RightMessage {
  type: 'lw:right'
  canEdit: boolean
}

export type PasteMessage =
  | { type: 'lw:paste-image'; name: string; mime: string; bytes: ArrayBuffer }
  | { type: 'lw:paste-ref'; ref: string }

export function isEditMessage(data: unknown): data is EditMessage {
  if (!isRecord(data)) return false
  const { type, html, isEditing } = data
  if (type === 'lw:start') return true
  if (type === 'lw:editing') return typeof isEditing === 'boolean'
  return /^lw:(?:before|dirty|commit)$/.test(String(type)) && typeof html === 'string'
}

export function isPasteMessage(data: unknown): data is PasteMessage {
  if (!isRecord(data)) return false
  const { type, name, mime, bytes, ref } = data
  if (type === 'lw:paste-ref') return referencedImage(ref) !== null
  return (
    type === 'lw:paste-image' &&
    typeof name === 'string' &&
    typeof mime === 'string' &&
    mime.startsWith('image/') &&
    bytes instanceof ArrayBuffer &&
    bytes.byteLength <= MAX_UPLOAD_BYTES
  )
}

/** Whether a message has something written: a page must not do that in the name of whoever only looks at it. */
export const isChange = (data: unknown): boolean =>
  isPasteMessage(data) || (isEditMessage(data) && 'html' in data)
