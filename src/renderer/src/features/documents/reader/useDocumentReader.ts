import { providedValue } from '@renderer/kit/lib/providedValue'
import type { DocumentReaderController } from './documentReaderTypes'

/** Opens documents beside the page, or in a window of their own. */
export const [DocumentReaderProvider, useDocumentReader] =
  providedValue<DocumentReaderController>('the document reader')
